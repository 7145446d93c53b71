import { type ReactNode, useRef } from 'react';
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
  const isMoving = useRef(false);
  const knownSize = useRef('');
  /**
   * Scrolls back to the content if the container has another size than before, for example because the phone was
   * rotated. Returns whether the size has changed.
   */
  const centerIfResized = (container: HTMLElement) => {
    const currentSize = `${container.clientWidth} ${container.clientHeight}`;
    if (currentSize === knownSize.current) return false;
    knownSize.current = currentSize;
    const { x, y } = distanceFromCenter(container);
    container.scrollBy(x, y);
    return true;
  };
  return (
    <div
      ref={(container) => {
        if (!container) return;
        centerIfResized(container);
        return observeSize([container], () => centerIfResized(container));
      }}
      className={`${css.container} ${css[direction]}`}
      onScroll={({ currentTarget: container }) => {
        if (isMoving.current) return;
        // A container also scrolls when its size changes, although nobody has swiped.
        const wasResized = centerIfResized(container);
        if (wasResized || isCentered(container)) return;
        isMoving.current = true;
        onStart?.();
      }}
      onScrollEnd={({ currentTarget: container }) => {
        if (!isMoving.current) return;
        isMoving.current = false;
        onEnd?.(!isCentered(container));
      }}
    >
      {children}
    </div>
  );
}

function isCentered(container: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(container);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(container: HTMLElement) {
  return scrollOffsetBetweenCenters(container.firstElementChild ?? container, container);
}
