import { type ReactNode, useRef } from 'react';
import type { dismissDirection } from '../../design/enumerations';
import { distance } from '../scrolling/pages';
import css from './Swipe.module.css';

interface Props {
  readonly direction: (typeof dismissDirection.names)[number];
  readonly onStart?: (() => void) | undefined;
  /** It is out of sight, or back in its place. */
  readonly onEnd?: ((gone: boolean) => void) | undefined;
  readonly children: ReactNode;
}

/** Lets a box be swiped away. It lies in a box that scrolls and snaps to it or to the free room beside it. */
export function Swipe({ direction, onStart, onEnd, children }: Props): ReactNode {
  const isMoving = useRef(false);
  return (
    <div
      ref={putInPlace}
      className={`${css.room} ${css[direction]}`}
      onScroll={({ currentTarget: room }) => {
        if (isMoving.current || isInPlace(room)) return;
        isMoving.current = true;
        onStart?.();
      }}
      onScrollEnd={({ currentTarget: room }) => {
        if (!isMoving.current) return;
        isMoving.current = false;
        onEnd?.(!isInPlace(room));
      }}
    >
      {children}
    </div>
  );
}

function putInPlace(room: HTMLElement | null): void {
  if (!room) return;
  const { x, y } = distance(room.firstElementChild ?? room, room);
  room.scrollBy(x, y);
}

function isInPlace(room: HTMLElement): boolean {
  const { x, y } = distance(room.firstElementChild ?? room, room);
  return Math.abs(x) + Math.abs(y) < 3;
}
