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
 * Returns the element itself, unless it only wraps other groups or has no box of its own (`display: contents`). Then
 * returns the last row or innermost group inside it.
 */
export function findLastInnermostRowGroup(element: Element | null): Element | null {
  if (!element) return null;
  const isOnlyWrapper = containsRowGroups(element) || getComputedStyle(element).display === 'contents';
  return isOnlyWrapper ? findLastInnermostRowGroup(element.lastElementChild) : element;
}

function containsRowGroups({ lastElementChild }: Element): boolean {
  return css.rows !== undefined && lastElementChild?.classList.contains(css.rows) === true;
}

type RestingListener = (rows: Element, areResting: boolean) => void;

const listeners = new Set<RestingListener>();

/**
 * Adds a listener that is called when the browser stops rendering a group of rows far from the screen, and when it
 * renders the group again. In the meantime, the sizes of the elements in these rows don't change. A component that
 * observes many elements can skip those elements, which saves time in each frame.
 */
export function subscribeToRowsLeavingOrNearingScreen(listener: RestingListener): void {
  listeners.add(listener);
}

/**
 * Rows stop rendering at this distance from the screen, in screen heights. Images start to load at a shorter distance.
 */
const restingDistanceScreens = 2;

/** One observer for each scrolling element. */
const observers = new WeakMap<Element, IntersectionObserver>();

function skipRenderingWhileFarAway(rows: HTMLElement): () => void {
  const root = findScrollerAroundListNode(rows) ?? document.documentElement;
  const observer =
    observers.get(root) ??
    new IntersectionObserver(reserveSizeAndSetResting, { root, rootMargin: `${100 * restingDistanceScreens}%` });
  observers.set(root, observer);
  observer.observe(rows);
  return () => {
    observer.unobserve(rows);
    setRestingAndNotifyListeners(rows, false);
  };
}

/**
 * Called when groups of rows come near the screen or move away from it. Groups that are far away are "resting": the
 * browser doesn't render their rows. Each group has its last size reserved, because without it, a resting group would
 * have no height, and the page would jump.
 */
function reserveSizeAndSetResting(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const rows = target as HTMLElement;
    // A page that is covered by another page has no layout. Its rows seem to have no size, so no height could be
    // reserved for them.
    if (!isIntersecting && box.width === 0) continue;
    rows.style.containIntrinsicSize = `auto ${box.width}px auto ${box.height}px`;
    setRestingAndNotifyListeners(rows, !isIntersecting);
  }
}

function setRestingAndNotifyListeners(rows: HTMLElement, areResting: boolean): void {
  // `content-visibility` also clips shadows, so it is switched off for rows near the screen.
  rows.style.contentVisibility = areResting ? 'auto' : '';
  // If the rows are groups themselves, these inner groups notify the listeners.
  if (containsRowGroups(rows)) return;
  for (const listener of listeners) listener(rows, areResting);
}
