import { createContext, type ReactElement, startTransition, use, useEffect, useRef, useState } from 'react';
import { findLastInnermostRowGroup } from './RestingRows';
import { findScrollerOfListNode } from './scroller';

/** A number of nodes that fills the screen of any phone. */
export const nodesPerScreen = 32;

/**
 * How many screens ahead of the scroll position the nodes of long lists are drawn. The default is 5; `Infinity` draws
 * all nodes at once.
 */
export const ScreensAhead = createContext<number | undefined>(undefined);

/**
 * Decides how many nodes of a long list are drawn: first a screenful, then more whenever the shopper scrolls near the
 * last one. Nodes that were drawn stay drawn, so that their inputs keep their text, even if nodes are added or removed
 * above them. `end` is a ref for an element behind the last node.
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
    // A transition may run late on a busy phone. If the list has changed or grown in the meantime, the request is
    // outdated.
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
 * Factors by which nodes are drawn further ahead while the shopper isn't scrolling, and while the phone is idle. So a
 * fast fling doesn't reach the end of what is drawn.
 */
const drawAheadFactor = { resting: 4, idle: 12 };
/** How long after the last scroll event the list counts as resting. */
const scrollEndDelayMs = 100;

/**
 * Calls `grow` with a number of nodes to add as soon as the last drawn node is near the screen. `count` is the number
 * of drawn nodes. Returns a function that stops this.
 */
function growNearEnd(end: Element, ahead: number, count: number, grow: (more: number) => void): () => void {
  const root = findScrollerOfListNode(end);
  const move = trackLastScroll(root);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let idle = 0;
  const look = (last: Element) => {
    const { bottom, left, right } = last.getBoundingClientRect();
    // Lists scroll downwards or sideways, and to the left in right-to-left languages.
    const screens = Math.max(bottom / innerHeight, right / innerWidth, 1 - left / innerWidth);
    const height = (end.parentElement?.offsetHeight ?? 0) / count;
    if (screens < 2) grow(nodesPerScreen);
    else if (performance.now() - move.time > scrollEndDelayMs) {
      if (screens < drawAheadFactor.resting * ahead) grow(nodesPerScreen / 2);
      else idle = requestIdleCallback(() => grow(nodesPerScreen / 2));
    }
    // During scrolling, only about a quarter of a screen is added at a time, so that the scrolling stays smooth.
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

/** Returns an object with the time of the element's last scroll event, which stays up to date. */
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
  /**
   * An element without a size never intersects the screen. The element before it is observed instead, and if none has a
   * size, the list itself.
   */
  const observe = (node: Element | null) => {
    observer.disconnect();
    if (node ?? list) observer.observe((node ?? list) as Element);
  };
  observe(findLastInnermostRowGroup(end.previousElementSibling));
  return observer;
}
