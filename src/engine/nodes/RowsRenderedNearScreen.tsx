import { memo, type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import css from './RowsRenderedNearScreen.module.css';
import { findScrollerAroundListNode } from './scroller';

interface Props {
  /** The rows, or smaller groups of rows. */
  readonly rows: readonly ReactElement[];
  /** The CSS class with which the list stacks its rows. */
  readonly className: string;
  /** Whether more rows may be added to this group. */
  readonly grows: boolean;
}

/**
 * A group of rows whose rendering the browser skips while they are far from the screen (`content-visibility`). Their
 * height stays reserved, and they can still be found by text search, links and the keyboard.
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
 * Returns the element itself. If the element only wraps other groups, or has no box of its own (`display: contents`),
 * returns the last row or innermost group inside it instead.
 */
export function findLastInnermostRowGroup(element: Element | null): Element | null {
  if (!element) return null;
  const isOnlyWrapper = containsRowGroups(element) || getComputedStyle(element).display === 'contents';
  return isOnlyWrapper ? findLastInnermostRowGroup(element.lastElementChild) : element;
}

function containsRowGroups({ lastElementChild }: Element): boolean {
  return css.rows !== undefined && lastElementChild?.classList.contains(css.rows) === true;
}

type RowsListener = (rows: Element, areFarFromScreen: boolean) => void;

const listeners = new Set<RowsListener>();

/**
 * Adds a listener that is called when the browser stops rendering a group of rows far from the screen, and when it
 * renders the group again. In the meantime, the sizes of the elements in these rows don't change. A component that
 * observes many elements can skip those elements, which saves time in each frame.
 */
export function subscribeToRowsLeavingOrNearingScreen(listener: RowsListener): void {
  listeners.add(listener);
}

/**
 * Makes the browser skip the rendering of a group of rows while the group is far from the screen. Returns a function
 * that ends this.
 */
function skipRenderingWhileFarAway(rows: HTMLElement): () => void {
  const observer = getOrCreateObserver(findScrollerAroundListNode(rows) ?? document.documentElement);
  observer.observe(rows);
  return () => {
    observer.unobserve(rows);
    setRenderingSkippedAndNotify(rows, false);
  };
}

/**
 * Rows stop rendering at this distance from the screen, in screen heights. Images start to load at a shorter distance.
 */
const maxRenderedDistanceScreens = 2;

const observersByScroller = new WeakMap<Element, IntersectionObserver>();

/** All groups of rows in the same scrolling element share one observer. */
function getOrCreateObserver(scroller: Element): IntersectionObserver {
  const knownObserver = observersByScroller.get(scroller);
  if (knownObserver) return knownObserver;
  const rootMargin = `${100 * maxRenderedDistanceScreens}%`;
  const observer = new IntersectionObserver(reserveSizeAndSkipRenderingIfFarAway, { root: scroller, rootMargin });
  observersByScroller.set(scroller, observer);
  return observer;
}

/**
 * Called when groups of rows come near the screen or move away from it. Reserves the last size of each group. Without
 * this, a group that isn't rendered would have no height, and the page would jump.
 */
function reserveSizeAndSkipRenderingIfFarAway(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const rows = target as HTMLElement;
    // A page that is covered by another page has no layout. Its rows seem to have no size, so no height could be
    // reserved for them.
    if (!isIntersecting && box.width === 0) continue;
    rows.style.containIntrinsicSize = `auto ${box.width}px auto ${box.height}px`;
    setRenderingSkippedAndNotify(rows, !isIntersecting);
  }
}

function setRenderingSkippedAndNotify(rows: HTMLElement, isSkipped: boolean): void {
  // `content-visibility` also clips shadows, so it is switched off for rows near the screen.
  rows.style.contentVisibility = isSkipped ? 'auto' : '';
  // If the rows are groups themselves, these inner groups notify the listeners.
  if (containsRowGroups(rows)) return;
  for (const listener of listeners) listener(rows, isSkipped);
}
