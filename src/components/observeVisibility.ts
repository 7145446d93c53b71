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
  let wasSeen: boolean | undefined;
  const look = (entries: IntersectionObserverEntry[]) => {
    const { boundingClientRect: box, intersectionRect: seen, isIntersecting } = entries.at(-1) as (typeof entries)[0];
    const whole = Math.min(box.width, innerWidth) * Math.min(box.height, innerHeight);
    const shown = seen.width * seen.height;
    // Browsers round to whole pixels. So 99% counts as fully visible, and a single row of pixels doesn't count as
    // visible: browsers also report one for elements in a closed section.
    const isThere = shown > 0 && (seen.width > 1 || box.width <= 1) && (seen.height > 1 || box.height <= 1);
    const isSeen = isIntersecting && isThere && shown >= Math.min(minVisibleFraction, 0.99) * whole;
    if (isSeen !== wasSeen) runAsAutomaticAction(() => onChange(isSeen));
    wasSeen = isSeen;
  };
  const observer = new IntersectionObserver(look, { threshold: thresholds });
  observer.observe(element);
  return () => observer.disconnect();
}

/**
 * Browsers also report elements that only touch the edge of the screen. The threshold 1e-6 tells when the first pixels
 * of such an element become visible.
 */
const thresholds = [0, 1e-6, ...Array.from({ length: 100 }, (_, step) => (step + 1) / 100)];
