import { memo, type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import css from './RestingRows.module.css';
import { findScrollerOfListNode } from './scroller';

interface Props {
  /** Or groups of them, which rest by themselves, too. */
  readonly rows: readonly ReactElement[];
  /** How a list lays out rows one below the other. */
  readonly className: string;
  /** More rows are still to come. */
  readonly grows: boolean;
}

/**
 * Rows that rest while they are far from the screen: whatever happens on the page, the browser need not lay them out or
 * paint them. Their place stays, and they are found by a search, a link or the keyboard.
 */
export const RestingRows = memo(function RestingRows({ rows, className, grows }: Props): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => (box.current && !grows ? restFarAway(box.current) : undefined), [grows]);
  return (
    <div ref={box} className={`${className} ${css.rows}`}>
      {rows}
    </div>
  );
});

/** What was given, or what is last in it where that is a group of groups, or has no place of its own on the screen. */
export function findLastInnermostRowGroup(element: Element | null): Element | null {
  const isOpen = element && (holdsGroups(element) || getComputedStyle(element).display === 'contents');
  return isOpen ? findLastInnermostRowGroup(element.lastElementChild) : element;
}

function holdsGroups({ lastElementChild: last }: Element): boolean {
  return css.rows !== undefined && last?.classList.contains(css.rows) === true;
}

type RestingListener = (rows: Element, areResting: boolean) => void;

const listeners = new Set<RestingListener>();

/** For those who watch many elements, which costs time in each frame: what rests doesn't change. */
export function subscribeToRestingRows(listener: RestingListener): void {
  listeners.add(listener);
}

/** So far from the screen they rest, in its heights. Pictures begin to load nearer to it. */
const restingDistanceScreens = 2;

/** For each part of the screen that scrolls. */
const observers = new WeakMap<Element, IntersectionObserver>();

function restFarAway(rows: HTMLElement): () => void {
  const root = findScrollerOfListNode(rows) ?? document.documentElement;
  const observer =
    observers.get(root) ??
    new IntersectionObserver(updateResting, { root, rootMargin: `${100 * restingDistanceScreens}%` });
  observers.set(root, observer);
  observer.observe(rows);
  return () => {
    observer.unobserve(rows);
    setResting(rows, false);
  };
}

function updateResting(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const rows = target as HTMLElement;
    // On a page below another one nothing has a size.
    if (!isIntersecting && box.width === 0) continue;
    rows.style.containIntrinsicSize = `auto ${box.width}px auto ${box.height}px`;
    setResting(rows, !isIntersecting);
  }
}

function setResting(rows: HTMLElement, areResting: boolean): void {
  // Near the screen it would cut off shadows.
  rows.style.contentVisibility = areResting ? 'auto' : '';
  // Groups in a group tell for themselves.
  if (!holdsGroups(rows)) for (const listener of listeners) listener(rows, areResting);
}
