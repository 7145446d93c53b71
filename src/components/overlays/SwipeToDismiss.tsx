import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react';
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
  const reportStart = useEffectEvent(() => onStart?.());
  const reportEnd = useEffectEvent((gone: boolean) => onEnd?.(gone));
  useLayoutEffect(() => {
    if (container.current) return observeSwipes(container.current, reportStart, reportEnd);
  }, []);
  return (
    <div ref={container} className={`${css.container} ${css[direction]}`}>
      {children}
    </div>
  );
}

/**
 * Puts the box in the middle of its scroll container, again whenever the size of the container changes, and reports
 * swipes. Returns a function that stops observing the size.
 */
function observeSwipes(container: HTMLElement, onStart: () => void, onEnd: (gone: boolean) => void): () => void {
  let isSwiping = false;
  let knownSize = '';
  const centerBoxIfResized = () => {
    const size = `${container.clientWidth} ${container.clientHeight}`;
    if (size === knownSize) return;
    knownSize = size;
    const { x, y } = distanceFromCenter(container);
    container.scrollBy(x, y);
  };
  container.onscroll = () => {
    if (isSwiping) return;
    // The container also scrolls when its size changes, for example because the phone was rotated. That is no swipe, so
    // the box returns to the middle first.
    centerBoxIfResized();
    if (isCentered(container)) return;
    isSwiping = true;
    onStart();
  };
  container.onscrollend = () => {
    if (!isSwiping) return;
    isSwiping = false;
    onEnd(!isCentered(container));
  };
  centerBoxIfResized();
  return observeSize([container], centerBoxIfResized);
}

function isCentered(container: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(container);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(container: HTMLElement) {
  return scrollOffsetBetweenCenters(container.firstElementChild ?? container, container);
}
