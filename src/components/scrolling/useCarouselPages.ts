import { type FocusEvent, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { observeSize } from '../../platform/observeSize';
import { useIntervalUnlessTouchedOrHidden } from '../useIntervalUnlessTouchedOrHidden';
import { distanceBetweenCenters, findCenteredPage } from './centerDistance';

interface Options {
  readonly count: number;
  /** After the last page comes the first. */
  readonly isEndless: boolean;
  /** The pages go on by themselves. */
  readonly isAutoPlaying: boolean;
}

/**
 * Older browsers turn back to the page from which they come when the strip changes on the way. So two pages have an end
 * there: one of them can't be on both sides of the other before the finger moves.
 */
const canReorderWhileScrolling = 'onscrollsnapchange' in globalThis;
export const minEndlessPages = canReorderWhileScrolling ? 2 : 3;

/** So long a page stands before the next one comes, in milliseconds. */
const autoPlayIntervalMs = 4000;

/**
 * Follows a row of pages while it scrolls. A row without end is a long strip with each page in it only once: all stand
 * around the one that shows, and those that are left behind go on ahead.
 */
export function useCarouselPages(
  scroller: RefObject<HTMLElement | null>,
  { count, isEndless, isAutoPlaying }: Options,
) {
  const [seen, setSeen] = useState(0);
  const shown = Math.min(seen, count - 1);
  /** The page around which the others stand. */
  const [middle, setMiddle] = useState({ page: 0, place: 0, leansBack: false });
  const isByHand = useRef(false);
  /** The last turn, until another page is nearer, and those that were asked for meanwhile. */
  const turning = useRef<{ readonly from: number; readonly start: number; readonly waiting: number[] }>(undefined);

  /** Where a page stands on the strip. */
  const placeOf = (page: number) => {
    if (!isEndless) return page;
    // Of two pages each is before and after the other: it stands where the finger moves.
    const before = Math.floor((middle.leansBack ? count : count - 1) / 2);
    return middle.place + ((page - middle.page + count + before) % count) - before;
  };

  const arrangeAround = (page: number, leansBack = middle.leansBack) => {
    if (page !== middle.page || leansBack !== middle.leansBack) setMiddle({ page, place: placeOf(page), leansBack });
  };

  const follow = () => {
    if (!scroller.current) return;
    const { page, x } = findCenteredPage(scroller.current);
    const leansBack = (isRightToLeft(scroller.current) ? -x : x) > 2;
    if (page !== shown && isByHand.current) navigator.vibrate?.(10);
    setSeen(page);
    if (canReorderWhileScrolling) arrangeAround(page, leansBack);
    if (!turning.current || page === turning.current.from) return;
    const [next, ...waiting] = turning.current.waiting;
    turning.current = undefined;
    if (next !== undefined) turn(next, waiting);
  };

  /** The strip is so long that another width moves all pages far away. */
  const keepPageInView = useEffectEvent((box: HTMLElement) => {
    const page = box.children[shown];
    if (page) box.scrollTo({ left: box.scrollLeft + distanceBetweenCenters(page, box).x, behavior: 'instant' });
  });
  const isEmpty = count === 0;
  useLayoutEffect(() => {
    const box = scroller.current;
    if (!box || isEmpty) return;
    let width = box.clientWidth;
    keepPageInView(box);
    return observeSize([box], () => {
      if (box.clientWidth === width) return;
      width = box.clientWidth;
      keepPageInView(box);
    });
  }, [scroller, isEmpty]);

  const turn = (by: number, waiting: number[] = []) => {
    if (!scroller.current) return;
    isByHand.current = false;
    const { page, x } = findCenteredPage(scroller.current);
    const start = scroller.current.scrollLeft;
    const last = turning.current;
    if (last && page === last.from && start !== last.start) return void last.waiting.push(by);
    turning.current = { from: page, start, waiting };
    // The next page has to be there before the browser looks for a place to stop.
    flushSync(() => arrangeAround(page, by < 0));
    const width = scroller.current.children[page]?.clientWidth ?? 0;
    // "scrollBy" would stop at the page that is still on its way.
    scroller.current.scrollTo({
      left: scroller.current.scrollLeft + x + (isRightToLeft(scroller.current) ? -by : by) * width,
    });
  };

  const goesOn = isAutoPlaying && count > 1 && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  useIntervalUnlessTouchedOrHidden(scroller, goesOn ? autoPlayIntervalMs : undefined, () =>
    turn(!isEndless && shown === count - 1 ? -shown : 1),
  );

  const onTouchStart = () => {
    isByHand.current = true;
    turning.current = undefined;
  };
  /** The keyboard also comes to pages that don't show, and browsers leave them where a part looks in. */
  const onFocus = ({ target, currentTarget: { children } }: FocusEvent) => {
    const page = [...children].findIndex((box) => box.contains(target));
    // A tray that a page has opened lies elsewhere.
    if (!scroller.current || page < 0 || !target.matches(':focus-visible')) return;
    const way = page - findCenteredPage(scroller.current).page;
    const before = Math.floor((count - 1) / 2);
    turning.current = undefined;
    turn(isEndless ? ((way + count + before) % count) - before : way);
  };
  const onScrollEnd = () => {
    const isOnTheWay = turning.current !== undefined;
    turning.current = undefined;
    arrangeAround(shown);
    // Arrow keys scroll without the focus, and Enter would press a page that has gone.
    const page = scroller.current?.children[shown];
    const isBehind = scroller.current?.querySelector(':focus-visible') && !page?.querySelector(':focus-visible');
    if (isBehind && !isOnTheWay) page?.querySelector<HTMLElement>('button, a')?.focus({ preventScroll: true });
  };
  return { shown, placeOf, turn, handlers: { onScroll: follow, onScrollEnd, onTouchStart, onFocus } };
}
