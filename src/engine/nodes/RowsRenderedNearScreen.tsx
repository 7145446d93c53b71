import { memo, type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import css from './RowsRenderedNearScreen.module.css';
import { findListScroller } from './scroller';

interface Props {
  /** The rows, or smaller groups of rows. */
  readonly rows: readonly ReactElement[];
  /** The CSS class that lays out the rows. */
  readonly className: string;
  /** Whether more rows can still be added to this group. Until the group is complete, the browser always renders it. */
  readonly grows: boolean;
}

/**
 * A group of rows. While the group is far from the screen, the browser doesn't render it (`content-visibility`), but
 * reserves its height. Text search, links and the keyboard still find the rows.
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
 * Goes down through the wrappers, always to the last child, and returns the first element that isn't a wrapper: the
 * last innermost row group, or the last row if there are no groups.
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
 * Adds a listener that is called when the browser stops or resumes the rendering of a group of rows. While a group
 * isn't rendered, the sizes of its elements don't change. So a component that observes these sizes can pause.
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
 * The maximum distance from the screen at which rows are rendered, in screen heights. Images start to load at a smaller
 * distance.
 */
const maxRenderedDistanceScreens = 2;

const observersByScroller = new WeakMap<Element, IntersectionObserver>();

/** Returns the observer that all groups of rows in a scrolling element share. */
function getOrCreateObserver(scroller: Element): IntersectionObserver {
  const knownObserver = observersByScroller.get(scroller);
  if (knownObserver) return knownObserver;
  const rootMargin = `${100 * maxRenderedDistanceScreens}%`;
  const observer = new IntersectionObserver(updateRendering, { root: scroller, rootMargin });
  observersByScroller.set(scroller, observer);
  return observer;
}

/**
 * Called when groups of rows come near the screen or move away from the screen. Stores the current size of each group.
 * Without a stored size, a group that isn't rendered would have no height, and the page would jump.
 */
function updateRendering(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const rows = target as HTMLElement;
    // If a group has no width, its page is covered by another page and has no layout. Then keep the size that was
    // stored before.
    if (!isIntersecting && box.width === 0) continue;
    rows.style.containIntrinsicSize = `auto ${box.width}px auto ${box.height}px`;
    setRenderingSkipped(rows, !isIntersecting);
  }
}

function setRenderingSkipped(rows: HTMLElement, isSkipped: boolean): void {
  // `content-visibility` also cuts off shadows, so switch it off for rows near the screen.
  rows.style.contentVisibility = isSkipped ? 'auto' : '';
  // If this group consists of smaller groups, don't call the listeners. They are called for each smaller group.
  if (containsRowGroups(rows)) return;
  for (const listener of listeners) listener(rows, isSkipped);
}
