import { type ReactNode, type RefObject, type UIEvent, useCallback, useLayoutEffect, useRef } from 'react';
import type { dismissDirection } from '../../design/enumerations';
import { observeSize } from '../../platform/observeSize';
import { scrollOffsetFromCenterToCenter } from '../scrolling/centerDistance';
import css from './SwipeToDismiss.module.css';

interface Props {
  readonly direction: (typeof dismissDirection.names)[number];
  readonly onStart?: (() => void) | undefined;
  /** Called when the swipe has ended. `gone` is true if the box has disappeared, and false if it has moved back. */
  readonly onEnd?: ((gone: boolean) => void) | undefined;
  readonly children: ReactNode;
}

/**
 * A box that shoppers can swipe away. The box is inside a scroll container, which snaps either to the box or to the
 * empty space next to it.
 */
export function SwipeToDismiss({ direction, onStart, onEnd, children }: Props): ReactNode {
  const container = useRef<HTMLDivElement>(null);
  const centerBoxIfResized = useKeepBoxCentered(container);
  const isSwiping = useRef(false);
  const onScroll = ({ currentTarget }: UIEvent<HTMLElement>) => {
    if (isSwiping.current) return;
    // Rotating the phone resizes the container, which also causes a scroll event. The box is then centred again, so
    // that this event doesn't count as a swipe.
    centerBoxIfResized();
    if (isCentered(currentTarget)) return;
    isSwiping.current = true;
    onStart?.();
  };
  const onScrollEnd = ({ currentTarget }: UIEvent<HTMLElement>) => {
    if (!isSwiping.current) return;
    isSwiping.current = false;
    onEnd?.(!isCentered(currentTarget));
  };
  return (
    <div ref={container} className={`${css.container} ${css[direction]}`} onScroll={onScroll} onScrollEnd={onScrollEnd}>
      {children}
    </div>
  );
}

/**
 * Scrolls the box to the middle of its container at the beginning, and whenever the container is resized. Returns a
 * function that checks the size at once, without waiting for the browser to report a new one.
 */
function useKeepBoxCentered(container: RefObject<HTMLElement | null>): () => void {
  const centeredSize = useRef('');
  const centerBoxIfResized = useCallback(() => {
    if (!container.current) return;
    const size = `${container.current.clientWidth} ${container.current.clientHeight}`;
    // If the size hasn't changed, don't centre the box again: that would undo the shopper's swipe.
    if (size === centeredSize.current) return;
    centeredSize.current = size;
    const { x, y } = distanceFromCenter(container.current);
    container.current.scrollBy(x, y);
  }, [container]);
  useLayoutEffect(() => {
    if (!container.current) return;
    centerBoxIfResized();
    return observeSize([container.current], centerBoxIfResized);
  }, [container, centerBoxIfResized]);
  return centerBoxIfResized;
}

function isCentered(container: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(container);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(container: HTMLElement) {
  return scrollOffsetFromCenterToCenter(container.firstElementChild ?? container, container);
}
