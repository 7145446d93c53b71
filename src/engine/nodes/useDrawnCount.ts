import {
  createContext,
  type ReactElement,
  type RefObject,
  startTransition,
  use,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { findLastInnermostRowGroup } from './RowsRenderedNearScreen';
import { findListScroller } from './scroller';

/** The number of nodes that is enough to fill the screen of any phone. */
export const nodesPerScreen = 32;

/**
 * How far ahead of the scroll position long lists draw their nodes, in screens. The default is 5. `Infinity` draws all
 * nodes at once.
 */
export const ScreensAhead = createContext<number | undefined>(undefined);

/**
 * Returns how many nodes of a long list to draw: first a screenful, then more whenever the shopper scrolls near the
 * last one. Attach `endRef` to an element directly after the last drawn node, so that the hook can find that node.
 */
export function useDrawnCount(views: readonly ReactElement[]): DrawnCountAndEndRef {
  const screensAhead = use(ScreensAhead) ?? 5;
  const minCount = screensAhead === Number.POSITIVE_INFINITY ? views.length : nodesPerScreen;
  const [drawnCount, drawMore] = useGrowingCount(views, minCount);
  const endRef = useRef<HTMLTemplateElement>(null);
  useEffect(() => {
    const isComplete = drawnCount >= views.length;
    if (isComplete || !endRef.current) return;
    return drawAhead(endRef.current, screensAhead, drawnCount, drawMore);
  }, [views, drawnCount, screensAhead, drawMore]);
  return { drawnCount, endRef };
}

/**
 * Returns the number of drawn nodes (at least `minCount`), and a function that increases this number. A drawn node
 * stays drawn, so that text typed into the node isn't lost. Pass the same `views` array until the list changes.
 */
function useGrowingCount(views: readonly ReactElement[], minCount: number) {
  const [latest, setDrawn] = useState<DrawnPart>({ views, count: nodesPerScreen });
  const drawn = updateDrawnPart(latest, views, minCount);
  // Set the state during the render, so that React renders again before it draws anything. An effect would run too
  // late: React would first draw the changed list with the old count. In the second render, `latest` is up to date.
  if (drawn !== latest) setDrawn(drawn);
  const drawMore = useCallback((addedCount: number) => {
    // Use a transition, so that the shopper's taps don't wait until the new nodes are drawn.
    startTransition(() => setDrawn((part) => ({ ...part, count: part.count + addedCount })));
  }, []);
  return [drawn.count, drawMore] as const;
}

interface DrawnCountAndEndRef {
  readonly drawnCount: number;
  /** The ref for an element that the list renders directly after its last drawn node. */
  readonly endRef: RefObject<HTMLTemplateElement | null>;
}

/** The nodes of a list, and how many of them are drawn. */
interface DrawnPart {
  readonly views: readonly ReactElement[];
  readonly count: number;
}

/** Returns the drawn part of the current list. If it is up to date, returns the same object. */
function updateDrawnPart(drawn: DrawnPart, views: readonly ReactElement[], minCount: number): DrawnPart {
  const isUpToDate = views === drawn.views && drawn.count >= minCount;
  return isUpToDate ? drawn : { views, count: Math.max(minCount, countNodesToLastDrawn(drawn, views)) };
}

/**
 * Returns the number of nodes up to the last one that is already drawn. If nodes were added above this last node, the
 * number is higher than before.
 */
function countNodesToLastDrawn(drawn: DrawnPart, views: readonly ReactElement[]): number {
  if (views === drawn.views) return drawn.count;
  const drawnKeys = new Set(drawn.views.slice(0, drawn.count).map(({ key }) => key));
  return 1 + views.findLastIndex(({ key }) => drawnKeys.has(key));
}

/**
 * While the shopper doesn't scroll, a list draws more screens ahead, so that fewer nodes have to be drawn during the
 * next fast scroll. The number of screens is multiplied by `resting`, or by `idle` while the phone has nothing else to
 * do.
 */
const drawAheadFactor = { resting: 4, idle: 12 };
/** When no scroll event has occurred for this time, the scrolling counts as ended. */
const scrollEndDelayMs = 100;

/**
 * Calls `drawMore` with the number of nodes to add as soon as the last drawn node is near the screen. Returns a cleanup
 * function.
 */
function drawAhead(
  end: Element,
  screensAhead: number,
  drawnCount: number,
  drawMore: (addedCount: number) => void,
): () => void {
  const scroller = findListScroller(end);
  const isScrolling = getScrollingCheck(scroller ?? document.documentElement);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let idleCallback = 0;

  const drawMoreOrWait = (lastNode: Element) => {
    const step = chooseNextStep(measureScreensTo(lastNode), screensAhead, isScrolling());
    if (step === 'draw many') drawMore(nodesPerScreen);
    else if (step === 'draw some') drawMore(nodesPerScreen / 2);
    else if (step === 'draw few') drawMore(countNodesInQuarterScreen(end.parentElement, drawnCount));
    else if (step === 'wait for scroll end') timer = setTimeout(drawMoreOrWait, scrollEndDelayMs, lastNode);
    else idleCallback = requestIdleCallback(() => drawMore(nodesPerScreen / 2));
  };

  const rootMargin = `${100 * screensAhead * drawAheadFactor.idle}%`;
  const observer = observeLastNode(end, { root: scroller, rootMargin }, drawMoreOrWait);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idleCallback);
    observer.disconnect();
  };
}

type Step = 'draw many' | 'draw some' | 'draw few' | 'wait for scroll end' | 'wait for idle';

/**
 * Decides how many nodes to draw next, and when, based on how far the shopper is from the last drawn node.
 * `screensAhead` is the number of screens to draw ahead.
 */
function chooseNextStep(screensToEnd: number, screensAhead: number, isScrolling: boolean): Step {
  const isAlmostReached = screensToEnd < 2;
  if (isAlmostReached) return 'draw many';
  // While the shopper scrolls, draw only a few nodes at once, so that the scrolling doesn't stutter.
  if (isScrolling) return screensToEnd < 1 + screensAhead ? 'draw few' : 'wait for scroll end';
  return screensToEnd < drawAheadFactor.resting * screensAhead ? 'draw some' : 'wait for idle';
}

/**
 * Estimates how many nodes fill a quarter of the screen, by the average height of the `drawnCount` nodes in the list.
 */
function countNodesInQuarterScreen(list: HTMLElement | null, drawnCount: number): number {
  const averageHeight = (list?.offsetHeight ?? 0) / drawnCount;
  // If a list scrolls sideways, its nodes are beside each other, so the calculated average height of a node is far too
  // small. Use at least this height, in pixels.
  const minHeight = 20;
  return Math.ceil(innerHeight / 4 / Math.max(averageHeight, minHeight));
}

/** Measures the distance from the top of the screen to the end of the node, in screens. */
function measureScreensTo(node: Element): number {
  const { bottom, left, right } = node.getBoundingClientRect();
  // A list can scroll down, to the right, or (in right-to-left languages) to the left. Use the largest distance in any
  // of these directions.
  return Math.max(bottom / innerHeight, right / innerWidth, 1 - left / innerWidth);
}

const scrollingChecks = new WeakMap<Element, () => boolean>();

/** Returns a function that tells whether the element is being scrolled. */
function getScrollingCheck(scroller: Element): () => boolean {
  const knownCheck = scrollingChecks.get(scroller);
  if (knownCheck) return knownCheck;
  // A page that has just opened also counts as being scrolled. So only a few nodes are drawn at once, and the drawing
  // doesn't delay the first tap.
  let lastScrollTime = performance.now();
  const updateTime = () => {
    lastScrollTime = performance.now();
  };
  scroller.addEventListener('scroll', updateTime, { passive: true });
  const isScrolling = () => performance.now() - lastScrollTime <= scrollEndDelayMs;
  scrollingChecks.set(scroller, isScrolling);
  return isScrolling;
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
    // If the node has no size, the observer never reports it as near the screen. So observe the element before it
    // instead, or the list if there is no such element.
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
