import { runAsAutomaticAction } from '../engine/state/causeChain';

/**
 * Calls `onChange` with whether an element is visible: once at the beginning, and after each change. An element is
 * visible if at least `minVisibleFraction` of it is on screen. With 0, any part is enough. An element that is larger
 * than the screen only has to cover that fraction of the screen.
 */
export function observeVisibility(
  element: Element | null,
  minVisibleFraction: number,
  onChange: (isVisible: boolean) => void,
): (() => void) | undefined {
  if (!element) return;
  let wasVisible: boolean | undefined;
  const handleEntries = (entries: IntersectionObserverEntry[]) => {
    const {
      boundingClientRect: box,
      intersectionRect: visibleBox,
      isIntersecting,
    } = entries.at(-1) as (typeof entries)[0];
    const fullArea = Math.min(box.width, innerWidth) * Math.min(box.height, innerHeight);
    const visibleArea = visibleBox.width * visibleBox.height;
    // Browsers round to whole pixels. So 99% counts as fully visible, and a single row of pixels doesn't count as
    // visible: browsers also report one for elements in a closed section.
    const hasVisiblePixels =
      visibleArea > 0 && (visibleBox.width > 1 || box.width <= 1) && (visibleBox.height > 1 || box.height <= 1);
    const isVisible =
      isIntersecting && hasVisiblePixels && visibleArea >= Math.min(minVisibleFraction, 0.99) * fullArea;
    if (isVisible !== wasVisible) runAsAutomaticAction(() => onChange(isVisible));
    wasVisible = isVisible;
  };
  const observer = new IntersectionObserver(handleEntries, { threshold: thresholds });
  observer.observe(element);
  return () => observer.disconnect();
}

/**
 * Browsers also report elements that only touch the edge of the screen. The threshold 1e-6 tells when the first pixels
 * of such an element become visible.
 */
const thresholds = [0, 1e-6, ...Array.from({ length: 100 }, (_, step) => (step + 1) / 100)];
