import { useContext, useEffect, useState } from 'react';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { watchChunkLoading } from '../../platform/loadChunk';

/**
 * Some press handlers load their code on the first press. Returns whether this code is loading, and the handler to
 * attach. Only call this hook in buttons that show loading dots. Other buttons don't need it: `UnstyledButton` and
 * `PressArea` call it for them, and fade while the code loads.
 */
export function useCodeLoadingAfterPress(
  onPress: (() => unknown) | undefined,
): readonly [isCodeLoading: boolean, press: (() => void) | undefined] {
  const [isCodeLoading, setCodeLoading] = useState(false);
  return [isCodeLoading, onPress && (() => watchChunkLoading(onPress, setCodeLoading))];
}

/**
 * Returns whether to show a button as loading, and the function to call on a press. The button is loading if the
 * document says so, or while the code of its action is loading. If the action opens another page, such as a payment
 * page, the button stops loading when the shopper comes back.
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
