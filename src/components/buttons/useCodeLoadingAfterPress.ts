import { useContext, useEffect, useRef, useState } from 'react';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { watchChunkLoading } from '../../platform/loadChunk';

/**
 * A press whose code is still on its way is being worked on. Gives whether one is, and what a press does. Buttons ask for
 * themselves, as they have dots for it; all else is faded by `Pressable`.
 */
export function useCodeLoadingAfterPress(
  onPress: (() => unknown) | undefined,
): readonly [boolean, (() => void) | undefined] {
  const [isWaiting, setWaiting] = useState(false);
  return [isWaiting, onPress && (() => watchChunkLoading(onPress, setWaiting))];
}

/**
 * The same for a button that a document can have at work, too. What a press has set off is over for whoever comes back from
 * the page that it led to: they may want to press again, and nothing else would end it.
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
