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
 * Keeps the box in the middle of its scroll container until the shopper swipes it, and reports the swipes. Returns a
 * function that stops this.
 */
function observeSwipes(container: HTMLElement, onStart: () => void, onEnd: (gone: boolean) => void): () => void {
  let isSwiping = false;
  /** The size of the container when the box was last moved to the middle. */
  let centeredSize = '';
  const centerBox = () => {
    centeredSize = readSize(container);
    const { x, y } = distanceFromCenter(container);
    container.scrollBy(x, y);
  };
  const wasResized = () => readSize(container) !== centeredSize;
  const onScroll = () => {
    if (isSwiping) return;
    // The browser also scrolls the container when its size changes, for example because the phone was rotated.
    if (wasResized()) {
      centerBox();
    } else if (!isCentered(container)) {
      isSwiping = true;
      onStart();
    }
  };
  const onScrollEnd = () => {
    if (!isSwiping) return;
    isSwiping = false;
    onEnd(!isCentered(container));
  };
  container.addEventListener('scroll', onScroll, { passive: true });
  container.addEventListener('scrollend', onScrollEnd);
  centerBox();
  const stopObserving = observeSize([container], () => {
    if (wasResized()) centerBox();
  });
  return () => {
    stopObserving();
    container.removeEventListener('scroll', onScroll);
    container.removeEventListener('scrollend', onScrollEnd);
  };
}

function readSize({ clientWidth, clientHeight }: HTMLElement): string {
  return `${clientWidth} ${clientHeight}`;
}

function isCentered(container: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(container);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(container: HTMLElement) {
  return scrollOffsetBetweenCenters(container.firstElementChild ?? container, container);
}
