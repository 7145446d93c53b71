import { useContext, useEffect, useRef, useState } from 'react';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { watchChunkLoading } from '../../platform/loadChunk';

/**
 * Tells whether the code that the last press needs is still loading. Returns this state, and the function to call on a
 * press. Buttons show it with loading dots and call this hook themselves; `Pressable` fades everything else.
 */
export function useCodeLoadingAfterPress(
  onPress: (() => unknown) | undefined,
): readonly [boolean, (() => void) | undefined] {
  const [isWaiting, setWaiting] = useState(false);
  return [isWaiting, onPress && (() => watchChunkLoading(onPress, setWaiting))];
}

/**
 * Combines `useCodeLoadingAfterPress` with the `loading` property of a document. When the shopper comes back from a
 * page that a press has opened, such as a payment page, the button stops loading, so that it can be pressed again.
 */
export function useLoadingUntilBackOnPage(
  loading: boolean | undefined,
  onPress: (() => unknown) | undefined,
): readonly [boolean, (() => void) | undefined] {
  const [isWaiting, press] = useCodeLoadingAfterPress(onPress);
  const changes = useContext(NodeScopeContext)?.outbox;
  const isPressed = useRef(false);
  const [isOver, setOver] = useState(false);
  useEffect(() => {
    if (!loading) return;
    const stop = changes?.returnListeners.add(() => {
      if (isPressed.current) setOver(true);
    });
    return () => {
      stop?.();
      isPressed.current = false;
      setOver(false);
    };
  }, [loading, changes]);
  const pressAgain = () => {
    isPressed.current = true;
    setOver(false);
    press?.();
  };
  return [isWaiting || (loading === true && !isOver), press && pressAgain];
}
