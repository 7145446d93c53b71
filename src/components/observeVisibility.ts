import { runAsAutomaticAction } from '../engine/state/causeChain';

/**
 * Tells whether such a part of an element is on screen (0: any part), at first and whenever that changes. One that is
 * larger than the screen needs to fill that part of the screen.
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
    // Browsers round to whole pixels: almost all of an element counts as all, and in a closed place one row of it may seem
    // to be seen.
    const isThere = shown > 0 && (seen.width > 1 || box.width <= 1) && (seen.height > 1 || box.height <= 1);
    const isSeen = isIntersecting && isThere && shown >= Math.min(minVisibleFraction, 0.99) * whole;
    if (isSeen !== wasSeen) runAsAutomaticAction(() => onChange(isSeen));
    wasSeen = isSeen;
  };
  const observer = new IntersectionObserver(look, { threshold: thresholds });
  observer.observe(element);
  return () => observer.disconnect();
}

/** The first is for what only touches the edge of the screen, which counts as there for browsers. */
const thresholds = [0, 1e-6, ...Array.from({ length: 100 }, (_, step) => (step + 1) / 100)];
