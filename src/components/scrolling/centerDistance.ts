interface Distance {
  readonly x: number;
  readonly y: number;
}

/** The page that is nearest to the middle of what scrolls, and how far it is from there. */
export function findCenteredPage(scroller: Element): Distance & { readonly page: number } {
  const distances = [...scroller.children].map((page) => distanceBetweenCenters(page, scroller));
  const lengths = distances.map(({ x, y }) => Math.abs(x) + Math.abs(y));
  const page = Math.max(0, lengths.indexOf(Math.min(...lengths)));
  return { x: 0, y: 0, ...distances[page], page };
}

/** How far the middle of one box is from that of another, in pixels to the right and down as scrolling counts them. */
export function distanceBetweenCenters(one: Element, other: Element): Distance {
  const a = one.getBoundingClientRect();
  const b = other.getBoundingClientRect();
  // Both may be drawn smaller or larger than they are.
  const size = 2 * (b.width / getUnscaledWidth(other) || 1);
  return { x: (a.left + a.right - b.left - b.right) / size, y: (a.top + a.bottom - b.top - b.bottom) / size };
}

/**
 * As scrolling counts it, whatever scales the box, and not rounded: hundreds of pages on, half a pixel each would be
 * another page. A box with padding needs `box-sizing: border-box`.
 */
export function getUnscaledWidth(box: Element): number {
  return Number.parseFloat(getComputedStyle(box).width);
}
