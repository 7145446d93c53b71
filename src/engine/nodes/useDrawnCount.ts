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
export function useDrawnCount(views: readonly ReactElement[]) {
  const ahead = use(ScreensAhead) ?? 5;
  const [latest, setLatest] = useState<DrawnPart>({ views, count: nodesPerScreen });
  const count = countDrawnNodes(latest, views, ahead);
  // React repeats this render at once, before it draws anything.
  if (views !== latest.views || count !== latest.count) setLatest({ views, count });

  const end = useRef<HTMLTemplateElement>(null);
  const isComplete = count >= views.length;
  useEffect(() => {
    if (isComplete || !end.current) return;
    const drawMore = (addedCount: number) => {
      const larger = { views, count: count + addedCount };
      startTransition(() => setLatest((latest) => replaceUnlessOutdated(latest, larger)));
    };
    return addNodesNearEnd(end.current, ahead, count, drawMore);
  }, [views, count, isComplete, ahead]);
  return { count, end };
}

/** The nodes of a list, and how many of them are drawn. */
interface DrawnPart {
  readonly views: readonly ReactElement[];
  readonly count: number;
}

/** Counts the nodes up to the last one that was already drawn, which may have moved in a new list. */
function countDrawnNodes(latest: DrawnPart, views: readonly ReactElement[], ahead: number): number {
  if (ahead === Number.POSITIVE_INFINITY) return views.length;
  if (views === latest.views) return latest.count;
  const drawnKeys = new Set(latest.views.slice(0, latest.count).map(({ key }) => key));
  const lastDrawnIndex = views.findLastIndex(({ key }) => drawnKeys.has(key));
  return Math.max(nodesPerScreen, 1 + lastDrawnIndex);
}

/**
 * Returns the larger part of the list, unless the list has changed or grown since that part was requested. This happens
 * on a busy phone, where React runs a transition late.
 */
function replaceUnlessOutdated(latest: DrawnPart, larger: DrawnPart): DrawnPart {
  const isOutdated = latest.views !== larger.views || latest.count >= larger.count;
  return isOutdated ? latest : larger;
}

/**
 * Factors by which nodes are drawn further ahead while the shopper isn't scrolling, and while the phone is idle. So a
 * fast fling doesn't reach the end of what is drawn.
 */
const drawAheadFactor = { resting: 4, idle: 12 };
/** How long after the last scroll event the list counts as resting. */
const scrollEndDelayMs = 100;

/**
 * Calls `drawMore` with a number of nodes to add as soon as the last drawn node is near the screen. `count` is the
 * number of drawn nodes. Returns a cleanup function.
 */
function addNodesNearEnd(
  end: Element,
  ahead: number,
  count: number,
  drawMore: (addedCount: number) => void,
): () => void {
  const scroller = findScrollerOfListNode(end);
  const lastScroll = trackLastScroll(scroller);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let idleCallback = 0;

  const drawMoreOrWait = (lastNode: Element) => {
    const isScrolling = performance.now() - lastScroll.time <= scrollEndDelayMs;
    const step = chooseNextStep(measureScreensTo(lastNode), ahead, isScrolling);
    if (step === 'draw many') drawMore(nodesPerScreen);
    else if (step === 'draw some') drawMore(nodesPerScreen / 2);
    else if (step === 'draw few') drawMore(countNodesInQuarterScreen(end.parentElement, count));
    else if (step === 'wait for scroll end') timer = setTimeout(drawMoreOrWait, scrollEndDelayMs, lastNode);
    else idleCallback = requestIdleCallback(() => drawMore(nodesPerScreen / 2));
  };

  const rootMargin = `${100 * ahead * drawAheadFactor.idle}%`;
  const observer = observeLastNode(end, { root: scroller, rootMargin }, drawMoreOrWait);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idleCallback);
    observer.disconnect();
  };
}

type Step = 'draw many' | 'draw some' | 'draw few' | 'wait for scroll end' | 'wait for idle';

/** Chooses how to go on, by the distance to the last drawn node and the number of screens to draw ahead. */
function chooseNextStep(screensToEnd: number, ahead: number, isScrolling: boolean): Step {
  const isAlmostReached = screensToEnd < 2;
  if (isAlmostReached) return 'draw many';
  // Drawing many nodes at once would make the scrolling stutter.
  if (isScrolling) return screensToEnd < 1 + ahead ? 'draw few' : 'wait for scroll end';
  return screensToEnd < drawAheadFactor.resting * ahead ? 'draw some' : 'wait for idle';
}

/** Estimates how many nodes fill a quarter of the screen, by the average height of the `count` nodes in the list. */
function countNodesInQuarterScreen(list: HTMLElement | null, count: number): number {
  const averageHeight = (list?.offsetHeight ?? 0) / count;
  // In a list that scrolls sideways, the average is far too small.
  const minHeight = 20;
  return Math.ceil(innerHeight / 4 / Math.max(averageHeight, minHeight));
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
