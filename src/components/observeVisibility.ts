import { runAsAutomaticAction } from '../engine/state/causeChain';

/**
 * Tells `onChange` whether an element is visible: once at the beginning, and after each change. An element is visible
 * if at least `minVisibleFraction` of its area is on screen. With 0, any part is enough. An element that is larger than
 * the screen only has to cover this fraction of the screen.
 */
export function observeVisibility(
  element: Element | null,
  minVisibleFraction: number,
  onChange: (isVisible: boolean) => void,
): (() => void) | undefined {
  if (!element) return;
  let wasVisible: boolean | undefined;
  const handleEntries = (entries: IntersectionObserverEntry[]) => {
    const isVisible = isVisibleEnough(entries.at(-1) as IntersectionObserverEntry, minVisibleFraction);
    if (isVisible !== wasVisible) runAsAutomaticAction(() => onChange(isVisible));
    wasVisible = isVisible;
  };
  const observer = new IntersectionObserver(handleEntries, { threshold: thresholds });
  observer.observe(element);
  return () => observer.disconnect();
}

function isVisibleEnough(entry: IntersectionObserverEntry, minVisibleFraction: number): boolean {
  const { boundingClientRect: box, intersectionRect: visibleBox, isIntersecting } = entry;
  // If an element is in a closed section, browsers report one row of its pixels as visible. Such an element counts as
  // hidden.
  const isSingleRow = (visibleBox.width <= 1 && box.width > 1) || (visibleBox.height <= 1 && box.height > 1);
  const visibleArea = visibleBox.width * visibleBox.height;
  if (!isIntersecting || isSingleRow || visibleArea === 0) return false;
  const fullArea = Math.min(box.width, innerWidth) * Math.min(box.height, innerHeight);
  // Browsers round to whole pixels, so 99% counts as fully visible.
  return visibleArea >= Math.min(minVisibleFraction, 0.99) * fullArea;
}

/**
 * Browsers also report an element as visible if it only touches the edge of the screen. The threshold 1e-6 causes
 * another report as soon as the first pixels are really visible.
 */
const thresholds = [0, 1e-6, ...Array.from({ length: 100 }, (_, step) => (step + 1) / 100)];
