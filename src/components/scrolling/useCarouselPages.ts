import { type FocusEvent, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { observeSize } from '../../platform/observeSize';
import { useIntervalUnlessTouchedOrHidden } from '../useIntervalUnlessTouchedOrHidden';
import { distanceBetweenCenters, findCenteredPage } from './centerDistance';

interface Options {
  readonly count: number;
  /** Whether the first page follows the last one. */
  readonly isEndless: boolean;
  /** Whether the pages change automatically. */
  readonly isAutoPlaying: boolean;
}

/**
 * Older browsers jump back to the previous page if pages are moved during a swipe. So they can't repeat two pages
 * endlessly: the second page would have to be on both sides of the first, until the direction of the swipe is known.
 */
const canReorderWhileScrolling = 'onscrollsnapchange' in globalThis;
export const minEndlessPages = canReorderWhileScrolling ? 2 : 3;

/** How long a page is visible before the next one is shown automatically. */
const autoPlayIntervalMs = 4000;

/**
 * Finds out which page of a carousel is visible, and turns the pages. An endless carousel is a very long strip that
 * contains each page once: the pages that were left behind are moved ahead of the visible one.
 */
export function useCarouselPages(
  scroller: RefObject<HTMLElement | null>,
  { count, isEndless, isAutoPlaying }: Options,
) {
  const [seen, setSeen] = useState(0);
  const shown = Math.min(seen, count - 1);
  /** The page around which the others are arranged, and its position on the strip. */
  const [middle, setMiddle] = useState({ page: 0, place: 0, leansBack: false });
  const isByHand = useRef(false);
  /** The last turn, until another page is in the middle, and further turns that were requested meanwhile. */
  const turning = useRef<{ readonly from: number; readonly start: number; readonly waiting: number[] }>(undefined);

  /** Returns the position of a page on the strip, as a number of pages. */
  const placeOf = (page: number) => {
    if (!isEndless) return page;
    // With two pages, the other page belongs on both sides. It is put on the side to which the finger moves.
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

  /**
   * The strip is so long that all pages are elsewhere when the width changes, for example because the phone was
   * rotated.
   */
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
    // The next page must be in its position before the browser looks for a place where scrolling can stop.
    flushSync(() => arrangeAround(page, by < 0));
    const width = scroller.current.children[page]?.clientWidth ?? 0;
    // `scrollBy` would stop at the page that is still scrolling into view.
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
  /** The focus can also move to a page that isn't visible. Browsers then only scroll until a part of it is. */
  const onFocus = ({ target, currentTarget: { children } }: FocusEvent) => {
    const page = [...children].findIndex((box) => box.contains(target));
    // The focus can also be in a tray that a slide has opened. React reports it here, although the tray is elsewhere in
    // the document.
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
    // Arrow keys scroll without moving the focus. Enter would then press a button on the previous page.
    const page = scroller.current?.children[shown];
    const isBehind = scroller.current?.querySelector(':focus-visible') && !page?.querySelector(':focus-visible');
    if (isBehind && !isOnTheWay) page?.querySelector<HTMLElement>('button, a')?.focus({ preventScroll: true });
  };
  return { shown, placeOf, turn, handlers: { onScroll: follow, onScrollEnd, onTouchStart, onFocus } };
}
