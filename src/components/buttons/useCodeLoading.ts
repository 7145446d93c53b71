import { useContext, useEffect, useState } from 'react';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { watchChunkLoading } from '../../platform/loadChunk';

/**
 * Some press handlers load their code when they are used for the first time. Returns whether this code is loading, and
 * the handler to attach. Only buttons with loading dots need to call this hook: `UnstyledButton` and `PressArea`
 * already do, and fade while the code loads.
 */
export function useCodeLoadingAfterPress(
  onPress: (() => unknown) | undefined,
): readonly [isCodeLoading: boolean, press: (() => void) | undefined] {
  const [isCodeLoading, setCodeLoading] = useState(false);
  return [isCodeLoading, onPress && (() => watchChunkLoading(onPress, setCodeLoading))];
}

/**
 * Returns whether a button is loading: because the document says so, or because the code of its action is loading. If
 * the action opened another page, such as a payment page, the loading ends when the shopper comes back, so that they
 * can press the button again.
 */
export function useButtonLoading(
  isLoadingInDocument: boolean | undefined,
  onPress: (() => unknown) | undefined,
): readonly [isLoading: boolean, press: (() => void) | undefined] {
  const [isCodeLoading, press] = useCodeLoadingAfterPress(onPress);
  const outbox = useContext(NodeScopeContext)?.outbox;
  const [shopper, setShopper] = useState<'not pressed' | 'pressed' | 'returned'>('not pressed');
  useEffect(() => {
    if (!isLoadingInDocument) return;
    const unsubscribe = outbox?.returnListeners.add(() =>
      setShopper((previous) => (previous === 'pressed' ? 'returned' : previous)),
    );
    return () => {
      unsubscribe?.();
      setShopper('not pressed');
    };
  }, [isLoadingInDocument, outbox]);
  const handlePress = () => {
    setShopper('pressed');
    press?.();
  };
  return [isCodeLoading || (isLoadingInDocument === true && shopper !== 'returned'), press && handlePress];
}
