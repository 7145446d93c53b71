import { createContext, type ReactElement, startTransition, use, useEffect, useRef, useState } from 'react';
import { findLastInnermostRowGroup } from './RestingRows';
import { findScrollerOfListNode } from './scroller';

/** So many nodes fill any phone's screen. */
export const nodesPerScreen = 32;

/** How many screens ahead of the scroll the nodes of long lists are drawn, 5 when not given. Infinity draws all at once. */
export const ScreensAhead = createContext<number | undefined>(undefined);

/**
 * How many of a long list's nodes are drawn: first a screenful, then more whenever the scroll comes near the last one.
 * What is drawn stays, with all that was typed into it, also when nodes come or go above it. `end` stands behind the
 * last one.
 */
export function useIncrementalList(views: readonly ReactElement[]) {
  const ahead = use(ScreensAhead) ?? 5;
  const [grown, setGrown] = useState({ views, count: nodesPerScreen });
  const count = ahead === Number.POSITIVE_INFINITY ? views.length : countDrawnNodes(grown, views);
  if (views !== grown.views || count !== grown.count) setGrown({ views, count });

  const end = useRef<HTMLTemplateElement>(null);
  const isWhole = count >= views.length;
  useEffect(() => {
    if (isWhole || !end.current) return;
    // On a busy phone the list may have grown or changed meanwhile.
    const grow = (more: number) => (now: typeof grown) =>
      now.views === views ? { views, count: Math.max(now.count, count + more) } : now;
    return growNearEnd(end.current, ahead, count, (more) => startTransition(() => setGrown(grow(more))));
  }, [views, count, isWhole, ahead]);
  return { count, end };
}

function countDrawnNodes(
  grown: { views: readonly ReactElement[]; count: number },
  views: readonly ReactElement[],
): number {
  if (views === grown.views) return grown.count;
  const drawn = new Set(grown.views.slice(0, grown.count).map(({ key }) => key));
  return Math.max(nodesPerScreen, 1 + views.findLastIndex(({ key }) => drawn.has(key)));
}

/**
 * So many times further ahead nodes are drawn while nothing scrolls, and while nothing happens at all: then a throw
 * finds them there.
 */
const drawAheadFactor = { resting: 4, idle: 12 };
/** So many milliseconds after its last move the scroll rests. */
const scrollEndDelayMs = 100;

/** Tells how many nodes to add to so many as soon as the scroll is near the last one before `end`. The result ends that. */
function growNearEnd(end: Element, ahead: number, count: number, grow: (more: number) => void): () => void {
  const root = findScrollerOfListNode(end);
  const move = trackLastScroll(root);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let idle = 0;
  const look = (last: Element) => {
    const { bottom, left, right } = last.getBoundingClientRect();
    // Lists go down, or to either side.
    const screens = Math.max(bottom / innerHeight, right / innerWidth, 1 - left / innerWidth);
    const height = (end.parentElement?.offsetHeight ?? 0) / count;
    if (screens < 2) grow(nodesPerScreen);
    else if (performance.now() - move.time > scrollEndDelayMs) {
      if (screens < drawAheadFactor.resting * ahead) grow(nodesPerScreen / 2);
      else idle = requestIdleCallback(() => grow(nodesPerScreen / 2));
    }
    // So little that the scroll stays smooth.
    else if (screens < 1 + ahead) grow(Math.ceil(innerHeight / 4 / Math.max(height, 20)));
    else timer = setTimeout(look, scrollEndDelayMs, last);
  };
  const observer = observeLastNode(end, { root, rootMargin: `${100 * ahead * drawAheadFactor.idle}%` }, look);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idle);
    observer.disconnect();
  };
}

const moves = new WeakMap<Element, { time: number }>();

/** When a part of the screen has scrolled last. */
function trackLastScroll(root: Element | null): { readonly time: number } {
  const move = (root && moves.get(root)) ?? { time: performance.now() };
  if (!root || moves.has(root)) return move;
  moves.set(root, move);
  const note = () => {
    move.time = performance.now();
  };
  root.addEventListener('scroll', note, { passive: true });
  return move;
}

function observeLastNode(
  end: Element,
  options: IntersectionObserverInit,
  onNear: (last: Element) => void,
): IntersectionObserver {
  const list = end.parentElement;
  const look = (entries: IntersectionObserverEntry[]) => {
    const { target, isIntersecting, boundingClientRect: box } = entries.at(-1) as IntersectionObserverEntry;
    if (isIntersecting) onNear(target);
    else if (box.width === 0 && target !== list) observe(target.previousElementSibling);
  };
  const observer = new IntersectionObserver(look, options);
  /** What takes no room is never near, so the one before it counts, or in the end the list itself. */
  const observe = (node: Element | null) => {
    observer.disconnect();
    if (node ?? list) observer.observe((node ?? list) as Element);
  };
  observe(findLastInnermostRowGroup(end.previousElementSibling));
  return observer;
}
