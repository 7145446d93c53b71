import { memo, type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import css from './RowsRenderedNearScreen.module.css';
import { findListScroller } from './scroller';

interface Props {
  /** The rows, or smaller groups of rows. */
  readonly rows: readonly ReactElement[];
  /** The CSS class that stacks the rows. */
  readonly className: string;
  /** Whether more rows may be added to this group. */
  readonly grows: boolean;
}

/**
 * A group of rows. While the group is far from the screen, the browser skips its rendering (`content-visibility`). The
 * height of the group stays reserved, and text search, links and the keyboard still find the rows.
 */
export const RowsRenderedNearScreen = memo(function RowsRenderedNearScreen({
  rows,
  className,
  grows,
}: Props): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => (box.current && !grows ? skipRenderingWhileFarAway(box.current) : undefined), [grows]);
  return (
    <div ref={box} className={`${className} ${css.rows}`}>
      {rows}
    </div>
  );
});

/**
 * Returns the last row, or the innermost row group, inside the element. An element that has its own box and contains no
 * row groups is returned unchanged.
 */
export function findLastInnermostRowGroup(rowsOrWrapper: Element | null): Element | null {
  if (!rowsOrWrapper) return null;
  const isOnlyWrapper = containsRowGroups(rowsOrWrapper) || getComputedStyle(rowsOrWrapper).display === 'contents';
  return isOnlyWrapper ? findLastInnermostRowGroup(rowsOrWrapper.lastElementChild) : rowsOrWrapper;
}

function containsRowGroups({ lastElementChild }: Element): boolean {
  return css.rows !== undefined && lastElementChild?.classList.contains(css.rows) === true;
}

type RowsListener = (rows: Element, areFarFromScreen: boolean) => void;

const listeners = new Set<RowsListener>();

/**
 * Adds a listener that is called when the browser stops rendering a group of rows far from the screen, and when it
 * renders the group again. The sizes of the elements in these rows don't change while the group isn't rendered. So a
 * component that observes the sizes of many elements can skip these elements.
 */
export function subscribeToRowRenderingPauses(onPauseOrResume: RowsListener): void {
  listeners.add(onPauseOrResume);
}

/**
 * Makes the browser skip the rendering of a group of rows while the group is far from the screen. Returns a function
 * that makes the browser render the group again.
 */
function skipRenderingWhileFarAway(rows: HTMLElement): () => void {
  const observer = getOrCreateObserver(findListScroller(rows) ?? document.documentElement);
  observer.observe(rows);
  return () => {
    observer.unobserve(rows);
    setRenderingSkipped(rows, false);
  };
}

/**
 * The maximum distance from the screen at which rows are rendered, in screen heights. It is larger than the distance at
 * which images start to load.
 */
const maxRenderedDistanceScreens = 2;

const observersByScroller = new WeakMap<Element, IntersectionObserver>();

/** All groups of rows in the same scrolling element share one observer. */
function getOrCreateObserver(scroller: Element): IntersectionObserver {
  const knownObserver = observersByScroller.get(scroller);
  if (knownObserver) return knownObserver;
  const rootMargin = `${100 * maxRenderedDistanceScreens}%`;
  const observer = new IntersectionObserver(updateRendering, { root: scroller, rootMargin });
  observersByScroller.set(scroller, observer);
  return observer;
}

/**
 * Called when groups of rows come near the screen or move away from it. Reserves the last size of each group. Without
 * this, a group that isn't rendered would have no height, and the page would jump.
 */
function updateRendering(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const rows = target as HTMLElement;
    // A page that is covered by another page has no layout, so its rows seem to have no size. The size that was
    // reserved before is kept.
    if (!isIntersecting && box.width === 0) continue;
    rows.style.containIntrinsicSize = `auto ${box.width}px auto ${box.height}px`;
    setRenderingSkipped(rows, !isIntersecting);
  }
}

function setRenderingSkipped(rows: HTMLElement, isSkipped: boolean): void {
  // `content-visibility` also clips shadows, so it is switched off for rows near the screen.
  rows.style.contentVisibility = isSkipped ? 'auto' : '';
  // If the rows are groups themselves, these inner groups notify the listeners.
  if (containsRowGroups(rows)) return;
  for (const listener of listeners) listener(rows, isSkipped);
}
