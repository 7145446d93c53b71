import { type ReactNode, useRef } from 'react';
import type { dismissDirection } from '../../design/enumerations';
import { observeSize } from '../../platform/observeSize';
import { distanceBetweenCenters } from '../scrolling/centerDistance';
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
  const size = useRef('');
  /**
   * Scrolls back to the box if the container has another size than before, for example because the phone was rotated.
   * Returns whether the size has changed.
   */
  const centerAfterResize = (room: HTMLElement) => {
    const now = `${room.clientWidth} ${room.clientHeight}`;
    if (now === size.current) return false;
    size.current = now;
    const { x, y } = distanceFromCenter(room);
    room.scrollBy(x, y);
    return true;
  };
  return (
    <div
      ref={(room) => {
        if (!room) return;
        centerAfterResize(room);
        return observeSize([room], () => centerAfterResize(room));
      }}
      className={`${css.room} ${css[direction]}`}
      onScroll={({ currentTarget: room }) => {
        if (isMoving.current || centerAfterResize(room) || isCentered(room)) return;
        isMoving.current = true;
        onStart?.();
      }}
      onScrollEnd={({ currentTarget: room }) => {
        if (!isMoving.current) return;
        isMoving.current = false;
        onEnd?.(!isCentered(room));
      }}
    >
      {children}
    </div>
  );
}

function isCentered(room: HTMLElement): boolean {
  const { x, y } = distanceFromCenter(room);
  return Math.abs(x) + Math.abs(y) < 3;
}

function distanceFromCenter(room: HTMLElement) {
  return distanceBetweenCenters(room.firstElementChild ?? room, room);
}
