interface Distance {
  readonly x: number;
  readonly y: number;
}

/**
 * Finds the page that is nearest to the middle of its scrolling container, and the distance of the page from the
 * middle.
 */
export function findCenteredPage(scroller: Element): Distance & { readonly page: number } {
  const distances = [...scroller.children].map((page) => scrollOffsetFromCenterToCenter(page, scroller));
  const lengths = distances.map(({ x, y }) => Math.abs(x) + Math.abs(y));
  const page = Math.max(0, lengths.indexOf(Math.min(...lengths)));
  return { x: 0, y: 0, ...distances[page], page };
}

/**
 * Returns the distance from the centre of `origin` to the centre of `target`. The distance is in pixels before CSS
 * transforms, so that it can be added to a scroll position.
 */
export function scrollOffsetFromCenterToCenter(target: Element, origin: Element): Distance {
  const oneBox = target.getBoundingClientRect();
  const otherBox = origin.getBoundingClientRect();
  // If a CSS transform scales both elements, their boxes are scaled, but scroll positions are not.
  const scale = otherBox.width / getUnscaledWidth(origin) || 1;
  return {
    x: (oneBox.left + oneBox.right - otherBox.left - otherBox.right) / 2 / scale,
    y: (oneBox.top + oneBox.bottom - otherBox.top - otherBox.bottom) / 2 / scale,
  };
}

/**
 * Returns the width before CSS transforms. Unlike `clientWidth`, this width isn't rounded. Callers multiply the width
 * by a page number, so after hundreds of pages a rounding error would lead to the wrong page. An element with padding
 * needs `box-sizing: border-box`, so that the width includes the padding.
 */
export function getUnscaledWidth(box: Element): number {
  return Number.parseFloat(getComputedStyle(box).width);
}
