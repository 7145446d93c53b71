import { byItself } from '../engine/actions/byItself';

/**
 * Tells whether such a part of an element is on screen (0: any part), at first and whenever that changes. One that is
 * larger than the screen needs to fill that part of the screen.
 */
export function watchVisibility(
  element: Element | null,
  part: number,
  tell: (isSeen: boolean) => void,
): (() => void) | undefined {
  if (!element) return;
  let wasSeen: boolean | undefined;
  const look = (entries: IntersectionObserverEntry[]) => {
    const { boundingClientRect: box, intersectionRect: seen, isIntersecting } = entries.at(-1) as (typeof entries)[0];
    const whole = Math.min(box.width, innerWidth) * Math.min(box.height, innerHeight);
    // Sizes are rounded to the phone's pixels, so almost all of an element counts as all.
    const shown = seen.width * seen.height;
    const isSeen = isIntersecting && shown > 0 && shown >= Math.min(part, 0.99) * whole;
    if (isSeen !== wasSeen) byItself(() => tell(isSeen));
    wasSeen = isSeen;
  };
  const observer = new IntersectionObserver(look, { threshold: part > 0 ? hundredSteps : anyPart });
  observer.observe(element);
  return () => observer.disconnect();
}

/** What only touches the edge of the screen, or of a place that is closed, counts as there for browsers. */
const anyPart = [0, 1e-6];

const hundredSteps = Array.from({ length: 101 }, (_, step) => step / 100);
