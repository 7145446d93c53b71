import { createContext, type ReactElement, startTransition, use, useEffect, useRef, useState } from 'react';
import { findLastInnermostRowGroup } from './RestingRows';
import { findScrollerOfListNode } from './scroller';

/** A number of nodes that fills the screen of any phone. */
export const nodesPerScreen = 32;

/**
 * Long lists draw their nodes this many screens ahead of the scroll position. The default is 5. `Infinity` draws all
 * nodes at once.
 */
export const ScreensAhead = createContext<number | undefined>(undefined);

/**
 * Decides how many nodes of a long list are drawn: first a screenful, then more whenever the shopper scrolls near the
 * last one. Nodes that were drawn stay drawn, so that their inputs keep their text, even if nodes are added or removed
 * above them. `end` is a ref for an element behind the last node.
 */
export function useIncrementalList(views: readonly ReactElement[]) {
  const ahead = use(ScreensAhead) ?? 5;
  const [drawn, setDrawn] = useState<DrawnPart>({ views, count: nodesPerScreen });
  const count = ahead === Number.POSITIVE_INFINITY ? views.length : countDrawnNodes(drawn, views);
  if (views !== drawn.views || count !== drawn.count) setDrawn({ views, count });

  const end = useRef<HTMLTemplateElement>(null);
  const isComplete = count >= views.length;
  useEffect(() => {
    if (isComplete || !end.current) return;
    // A transition may run late on a busy phone. If the list has changed or grown in the meantime, this request to draw
    // more nodes is outdated.
    const addNodes = (latest: DrawnPart, addedCount: number) =>
      latest.views === views ? { views, count: Math.max(latest.count, count + addedCount) } : latest;
    return addNodesNearEnd(end.current, ahead, count, (addedCount) =>
      startTransition(() => setDrawn((latest) => addNodes(latest, addedCount))),
    );
  }, [views, count, isComplete, ahead]);
  return { count, end };
}

/** The nodes of a list, and how many of them are drawn. */
interface DrawnPart {
  readonly views: readonly ReactElement[];
  readonly count: number;
}

/** Counts the nodes up to the last one that was already drawn, which may have moved in a new list. */
function countDrawnNodes(drawn: DrawnPart, views: readonly ReactElement[]): number {
  if (views === drawn.views) return drawn.count;
  const drawnKeys = new Set(drawn.views.slice(0, drawn.count).map(({ key }) => key));
  const lastDrawnIndex = views.findLastIndex(({ key }) => drawnKeys.has(key));
  return Math.max(nodesPerScreen, 1 + lastDrawnIndex);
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
 * of drawn nodes. Returns a cleanup function.
 */
function addNodesNearEnd(end: Element, ahead: number, count: number, grow: (addedCount: number) => void): () => void {
  const scroller = findScrollerOfListNode(end);
  const lastScroll = trackLastScroll(scroller);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let idleCallback = 0;

  const growIfNear = (lastNode: Element) => {
    const screensToEnd = measureScreensTo(lastNode);
    const isScrolling = performance.now() - lastScroll.time <= scrollEndDelayMs;
    const isAlmostReached = screensToEnd < 2;
    if (isAlmostReached) grow(nodesPerScreen);
    else if (isScrolling) growWhileScrolling(lastNode, screensToEnd);
    else if (screensToEnd < drawAheadFactor.resting * ahead) grow(nodesPerScreen / 2);
    else idleCallback = requestIdleCallback(() => grow(nodesPerScreen / 2));
  };
  const growWhileScrolling = (lastNode: Element, screensToEnd: number) => {
    if (screensToEnd >= 1 + ahead) {
      timer = setTimeout(growIfNear, scrollEndDelayMs, lastNode);
      return;
    }
    // Only about a quarter of a screen is added at a time, so that the scrolling stays smooth.
    const nodeHeight = (end.parentElement?.offsetHeight ?? 0) / count;
    grow(Math.ceil(innerHeight / 4 / Math.max(nodeHeight, 20)));
  };

  const rootMargin = `${100 * ahead * drawAheadFactor.idle}%`;
  const observer = observeLastNode(end, { root: scroller, rootMargin }, growIfNear);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idleCallback);
    observer.disconnect();
  };
}

/** Measures the distance from the top of the screen to the end of the node, in screens. */
function measureScreensTo(node: Element): number {
  const { bottom, left, right } = node.getBoundingClientRect();
  // Lists scroll downwards or sideways, and to the left in right-to-left languages.
  return Math.max(bottom / innerHeight, right / innerWidth, 1 - left / innerWidth);
}

const lastScrolls = new WeakMap<Element, { time: number }>();

/** Returns an object with the time of the element's last scroll event, which stays up to date. */
function trackLastScroll(scroller: Element | null): { readonly time: number } {
  const knownScroll = scroller && lastScrolls.get(scroller);
  if (knownScroll) return knownScroll;
  const lastScroll = { time: performance.now() };
  if (!scroller) return lastScroll;
  lastScrolls.set(scroller, lastScroll);
  const updateTime = () => {
    lastScroll.time = performance.now();
  };
  scroller.addEventListener('scroll', updateTime, { passive: true });
  return lastScroll;
}

/** Calls `onNear` with the last node before `end` when that node comes near the screen. */
function observeLastNode(
  end: Element,
  options: IntersectionObserverInit,
  onNear: (lastNode: Element) => void,
): IntersectionObserver {
  const list = end.parentElement;
  const handleEntries = (entries: IntersectionObserverEntry[]) => {
    const { target, isIntersecting, boundingClientRect } = entries.at(-1) as IntersectionObserverEntry;
    // An element without a size never intersects the screen. The element before it is observed instead, and if none has
    // a size, the list itself.
    const hasNoSize = boundingClientRect.width === 0;
    if (isIntersecting) onNear(target);
    else if (hasNoSize && target !== list) observeOnly(target.previousElementSibling ?? list);
  };
  const observer = new IntersectionObserver(handleEntries, options);
  const observeOnly = (element: Element | null) => {
    observer.disconnect();
    if (element) observer.observe(element);
  };
  observeOnly(findLastInnermostRowGroup(end.previousElementSibling) ?? list);
  return observer;
}
