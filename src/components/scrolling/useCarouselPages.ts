import { type FocusEvent, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { observeSize } from '../../platform/observeSize';
import { useAutoplay } from '../useAutoplay';
import { findCenteredPage, scrollOffsetFromCenterToCenter } from './centerDistance';

interface Options {
  readonly count: number;
  /** Whether the first page follows the last one. */
  readonly isEndless: boolean;
  /** Whether the pages change automatically. */
  readonly isAutoPlaying: boolean;
}

/**
 * In an endless carousel with two pages, the same page is both the next and the previous one, so the pages must be
 * reordered during a swipe. Older browsers jump back when this happens. There, an endless carousel needs at least three
 * pages.
 */
const canReorderWhileScrolling = 'onscrollsnapchange' in globalThis;
export const minEndlessPages = canReorderWhileScrolling ? 2 : 3;

/** How long a page is visible before the next one is shown automatically. */
const autoPlayIntervalMs = 4000;

/** A page turn, started by an arrow or the timer, whose scrolling hasn't finished yet. */
interface RunningTurn {
  readonly fromPage: number;
  readonly startScrollLeft: number;
  /**
   * Further page turns that were requested before this page turn had finished: 1 for the next page, -1 for the previous
   * one.
   */
  readonly waitingTurns: number[];
}

/** Finds out which page of a carousel is visible, and turns the pages. */
export function useCarouselPages(
  scroller: RefObject<HTMLElement | null>,
  { count, isEndless, isAutoPlaying }: Options,
) {
  const [centeredPage, setCenteredPage] = useState(0);
  const shown = Math.min(centeredPage, count - 1);
  const isSwiping = useRef(false);
  const { positionOf, arrangeAround, arrangeAroundFinalPage } = usePageArrangement(count, isEndless);
  const turns = usePageTurns(scroller, arrangeAround);
  useKeepPageInView(scroller, shown, count === 0);

  const turn = (difference: number) => {
    isSwiping.current = false;
    turns.add(difference);
  };

  const canAutoPlay = isAutoPlaying && count > 1 && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  useAutoplay(scroller, canAutoPlay ? autoPlayIntervalMs : undefined, () => {
    const isAtEnd = !isEndless && shown === count - 1;
    turn(isAtEnd ? -shown : 1);
  });

  const onScroll = () => {
    if (!scroller.current) return;
    const { page, x } = findCenteredPage(scroller.current);
    const isMovingBack = (isRightToLeft(scroller.current) ? -x : x) > 2;
    if (page !== shown && isSwiping.current) navigator.vibrate?.(10);
    setCenteredPage(page);
    if (canReorderWhileScrolling) arrangeAround(page, isMovingBack);
    turns.startNext(page);
  };
  const onTouchStart = () => {
    isSwiping.current = true;
    turns.clear();
  };
  /**
   * The focus can also move to a page that isn't visible. Browsers then scroll only far enough to show a part of that
   * page, so the whole page is scrolled into view here.
   */
  const onFocus = ({ target, currentTarget: { children } }: FocusEvent) => {
    const page = [...children].findIndex((element) => element.contains(target));
    // React also calls this function when the focus moves to a tray that a slide has opened, although the tray is
    // elsewhere in the document.
    if (!scroller.current || page < 0 || !target.matches(':focus-visible')) return;
    const { page: centeredPage } = findCenteredPage(scroller.current);
    turns.clear();
    turn(isEndless ? distanceInCircle(centeredPage, page, count) : page - centeredPage);
  };
  const onScrollEnd = () => {
    const hasTurned = turns.isRunning();
    turns.clear();
    arrangeAroundFinalPage(shown);
    if (scroller.current && !hasTurned) moveFocusToPage(scroller.current, shown);
  };
  return { shown, positionOf, turn, handlers: { onScroll, onScrollEnd, onTouchStart, onFocus } };
}

/**
 * Places the pages on the strip that the shopper scrolls. The strip of an endless carousel is very long, but contains
 * each page only once: the pages are moved so that they always surround the visible page. Example with 5 pages: while
 * page 4 is visible at position 9, the positions 7 to 11 contain the pages 2, 3, 4, 0 and 1.
 */
function usePageArrangement(count: number, isEndless: boolean) {
  /**
   * The center page and its position on the strip. In an endless carousel, every other page is placed before or after
   * the center page, on the side where it is nearer. With 2 pages, both sides are equally near. The other page is then
   * placed before the center page if `isMovingBack` is true, and after the center page if it is false.
   */
  const [center, setCenter] = useState({ page: 0, position: 0, isMovingBack: false });
  /** Returns where a page is on the strip. The unit is the width of a page. */
  const positionOf = (page: number) =>
    isEndless ? center.position + distanceInCircle(center.page, page, count, center.isMovingBack) : page;
  const arrangeAround = (page: number, isMovingBack: boolean) => {
    if (page === center.page && isMovingBack === center.isMovingBack) return;
    setCenter({ page, position: positionOf(page), isMovingBack });
  };
  /**
   * Called when scrolling has stopped. The final position doesn't tell the direction, so the previous direction is
   * kept. Otherwise, the neighbouring page could jump to the other side of the visible page.
   */
  const arrangeAroundFinalPage = (page: number) => arrangeAround(page, center.isMovingBack);
  return { positionOf, arrangeAround, arrangeAroundFinalPage };
}

/** Turns pages one after the other, even if the shopper taps an arrow several times in a row. */
function usePageTurns(
  scroller: RefObject<HTMLElement | null>,
  arrangeAround: (page: number, isMovingBack: boolean) => void,
) {
  const runningTurn = useRef<RunningTurn>(undefined);
  const start = (strip: HTMLElement, difference: number, waitingTurns: number[] = []) => {
    const { page, x } = findCenteredPage(strip);
    runningTurn.current = { fromPage: page, startScrollLeft: strip.scrollLeft, waitingTurns };
    // The next page must be in its position before the browser looks for a snap position.
    flushSync(() => arrangeAround(page, difference < 0));
    const pageWidth = strip.children[page]?.clientWidth ?? 0;
    const direction = isRightToLeft(strip) ? -1 : 1;
    // Not `scrollBy`: while a page is still scrolling into view, `scrollBy` would only scroll to that page, and not on
    // to the next one.
    strip.scrollTo({ left: strip.scrollLeft + x + direction * difference * pageWidth });
  };
  return {
    /** Scrolls by a number of pages. If the previous page turn has only just begun, the new one starts after it. */
    add(difference: number) {
      const previousTurn = runningTurn.current;
      if (!scroller.current) return;
      if (previousTurn && isLeavingFirstPage(scroller.current, previousTurn))
        previousTurn.waitingTurns.push(difference);
      else start(scroller.current, difference);
    },
    /**
     * Called while the carousel scrolls, with the page that is now in the middle. As soon as the current page turn has
     * left the page where it began, starts the next turn in the queue.
     */
    startNext(centeredPage: number) {
      const previousTurn = runningTurn.current;
      if (!scroller.current || !previousTurn || centeredPage === previousTurn.fromPage) return;
      const [nextTurn, ...laterTurns] = previousTurn.waitingTurns;
      runningTurn.current = undefined;
      if (nextTurn !== undefined) start(scroller.current, nextTurn, laterTurns);
    },
    isRunning: () => runningTurn.current !== undefined,
    /** Drops the running page turn, and with it all page turns that wait for it to finish. */
    clear() {
      runningTurn.current = undefined;
    },
  };
}

/** Whether the strip has started to scroll to another page, but the old page is still the one in the middle. */
function isLeavingFirstPage(strip: HTMLElement, { fromPage, startScrollLeft }: RunningTurn): boolean {
  return strip.scrollLeft !== startScrollLeft && findCenteredPage(strip).page === fromPage;
}

/**
 * Scrolls to the current page when the width changes, for example because the phone was rotated. Page positions depend
 * on the width, so the strip would show another page.
 */
function useKeepPageInView(scroller: RefObject<HTMLElement | null>, shown: number, isEmpty: boolean): void {
  const scrollToPage = useEffectEvent((strip: HTMLElement) => {
    const page = strip.children[shown];
    if (page)
      strip.scrollTo({ left: strip.scrollLeft + scrollOffsetFromCenterToCenter(page, strip).x, behavior: 'instant' });
  });
  useLayoutEffect(() => {
    const strip = scroller.current;
    if (!strip || isEmpty) return;
    let width = strip.clientWidth;
    scrollToPage(strip);
    return observeSize([strip], () => {
      if (strip.clientWidth === width) return;
      width = strip.clientWidth;
      scrollToPage(strip);
    });
  }, [scroller, isEmpty]);
}

/**
 * Moves the focus to the visible page. Arrow keys scroll without moving the focus, and Enter would then press a button
 * on another page.
 */
function moveFocusToPage(strip: HTMLElement, pageIndex: number): void {
  const page = strip.children[pageIndex];
  const isFocusElsewhere = strip.querySelector(':focus-visible') && !page?.querySelector(':focus-visible');
  if (isFocusElsewhere) page?.querySelector<HTMLElement>('button, a')?.focus({ preventScroll: true });
}

/**
 * Returns the number of pages from `from` to `to` in an endless carousel, by the shorter way. The number is negative if
 * the shorter way leads back: with 5 pages, page 4 is 1 page before page 0. If both ways are equally long, as with 2
 * pages, `prefersBack` selects the way back.
 */
function distanceInCircle(from: number, to: number, count: number, prefersBack = false): number {
  const pagesAfter = (to - from + count) % count;
  const pagesBefore = count - pagesAfter;
  const isBefore = prefersBack ? pagesBefore <= pagesAfter : pagesBefore < pagesAfter;
  return isBefore ? -pagesBefore : pagesAfter;
}
