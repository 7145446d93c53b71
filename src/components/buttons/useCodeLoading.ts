import { useContext, useEffect, useState } from 'react';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { runWithLoadingState } from '../../platform/loadChunk';

/**
 * Some actions have to load code when they are pressed for the first time. Returns whether the code is loading, and the
 * press handler to use. Buttons with loading dots call this hook themselves. All other controls are an `UnstyledButton`
 * or a `PressArea`, which call the hook and fade the control while the code loads.
 */
export function useCodeLoading(
  onPress: (() => unknown) | undefined,
): readonly [isCodeLoading: boolean, press: (() => void) | undefined] {
  const [isCodeLoading, setCodeLoading] = useState(false);
  return [isCodeLoading, onPress && (() => runWithLoadingState(onPress, setCodeLoading))];
}

/**
 * Combines `useCodeLoading` with the `loading` property of a document. When the shopper comes back from a
 * page that a press has opened, such as a payment page, the button stops loading, so that it can be pressed again.
 */
export function useButtonLoading(
  isLoadingInDocument: boolean | undefined,
  onPress: (() => unknown) | undefined,
): readonly [isLoading: boolean, press: (() => void) | undefined] {
  const [isCodeLoading, press] = useCodeLoading(onPress);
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
