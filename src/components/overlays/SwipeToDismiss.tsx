import { type ReactNode, type RefObject, useCallback, useLayoutEffect, useRef } from 'react';
import type { dismissDirection } from '../../design/enumerations';
import { observeSize } from '../../platform/observeSize';
import { scrollOffsetBetweenCenters } from '../scrolling/centerDistance';
import css from './SwipeToDismiss.module.css';

interface Props {
  readonly direction: (typeof dismissDirection.names)[number];
  readonly onStart?: (() => void) | undefined;
  /** Called when the swipe has ended. `gone` is false if the box has returned to its place. */
  readonly onEnd?: ((gone: boolean) => void) | undefined;
  readonly children: ReactNode;
}

/**
 * Lets shoppers swipe a box away. The box is inside a scroll container, which snaps either to the box or to the empty
 * space next to it.
 */
export function SwipeToDismiss({ direction, onStart, onEnd, children }: Props): ReactNode {
  const container = useRef<HTMLDivElement>(null);
  const centerBoxIfResized = useBoxInCenter(container);
  const isSwiping = useRef(false);
  const onScroll = () => {
    if (!container.current || isSwiping.current) return;
    // The container also scrolls when its size changes, for example because the phone was rotated. That is no swipe, so
    // the box returns to the middle first.
    centerBoxIfResized();
    if (isCentered(container.current)) return;
    isSwiping.current = true;
    onStart?.();
  };
  const onScrollEnd = () => {
    if (!container.current || !isSwiping.current) return;
    isSwiping.current = false;
    onEnd?.(!isCentered(container.current));
  };
  return (
    <div ref={container} className={`${css.container} ${css[direction]}`} onScroll={onScroll} onScrollEnd={onScrollEnd}>
      {children}
    </div>
  );
}

/**
 * Puts the box in the middle of its scroll container, at first and whenever the size of the container has changed.
 * Returns a function that does this at once, for events that arrive before the browser reports the new size.
 */
function useBoxInCenter(container: RefObject<HTMLElement | null>): () => void {
  const knownSize = useRef('');
  const centerBoxIfResized = useCallback(() => {
    if (!container.current) return;
    const size = `${container.current.clientWidth} ${container.current.clientHeight}`;
    if (size === knownSize.current) return;
    knownSize.current = size;
    const { x, y } = distanceFromCenter(container.current);
    container.current.scrollBy(x, y);
  }, [container]);
  useLayoutEffect(() => {
    centerBoxIfResized();
    if (container.current) return observeSize([container.current], centerBoxIfResized);
  }, [container, centerBoxIfResized]);
  return centerBoxIfResized;
}

function isCentered(container: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(container);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(container: HTMLElement) {
  return scrollOffsetBetweenCenters(container.firstElementChild ?? container, container);
}
