/**
 * The element in the middle of the screen. `fraction` is the point of the element that is at the middle: 0 is its top,
 * and 1 its bottom.
 */
interface ScreenMiddle {
  readonly scroller: Element;
  readonly element: Element;
  readonly fraction: number;
}

/**
 * Keeps the same content in view when the phone is rotated: the element that was in the middle of the screen, or the
 * text field that has the focus. Browsers don't do this themselves when the width of the window changes.
 */
export function keepPositionOnRotation(): void {
  let width = innerWidth;
  let middle: ScreenMiddle | undefined;
  const rememberMiddle = ({ target: scroller }: Event) => {
    // An element that only scrolls horizontally, such as a carousel, is ignored.
    if (scroller instanceof Element && scroller.scrollTop > 0) middle = findMiddle(scroller) ?? middle;
  };
  const restoreMiddle = () => {
    if (innerWidth === width) return;
    width = innerWidth;
    const field = document.querySelector('[data-typing] :read-write:focus');
    if (field) field.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    else if (middle) scrollToMiddle(middle);
  };
  document.addEventListener('scrollend', rememberMiddle, { capture: true, passive: true });
  addEventListener('resize', restoreMiddle);
}

function findMiddle(scroller: Element): ScreenMiddle | undefined {
  // Take the element a quarter of the way across the screen. In a grid with two columns, the exact middle would be the
  // gap between the tiles.
  const element = document.elementFromPoint(innerWidth / 4, innerHeight / 2);
  if (!element || !scroller.contains(element)) return undefined;
  const { top, height } = element.getBoundingClientRect();
  return { scroller, element, fraction: (innerHeight / 2 - top) / height };
}

function scrollToMiddle({ scroller, element, fraction }: ScreenMiddle): void {
  // After `findMiddle` found the element, the element may have been removed, or the page may have scrolled back to its
  // start.
  if (!element.isConnected || scroller.scrollTop === 0) return;
  const { top, height } = element.getBoundingClientRect();
  scroller.scrollBy({ top: top + fraction * height - innerHeight / 2, behavior: 'instant' });
}
