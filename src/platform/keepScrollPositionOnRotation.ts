/**
 * When the phone is rotated, the element that was in the middle of the screen stays in the middle, or the focused text
 * field stays in view. Browsers keep the scroll position when content above changes its height, but not when the window
 * changes its width.
 */
export function keepScrollPositionOnRotation(): void {
  let width = innerWidth;
  let middle: { readonly scroller: Element; readonly element: Element; readonly fraction: number } | undefined;
  const rememberMiddle = ({ target: scroller }: Event) => {
    // Only vertical scroll positions are kept.
    if (!(scroller instanceof Element) || scroller.scrollTop === 0) return;
    // A quarter from the left: in a grid with two columns, the exact middle would be the gap between the tiles.
    const element = document.elementFromPoint(innerWidth / 4, innerHeight / 2);
    if (!element || !scroller.contains(element)) return;
    const { top, height } = element.getBoundingClientRect();
    middle = { scroller, element, fraction: (innerHeight / 2 - top) / height };
  };
  const restoreMiddle = () => {
    if (innerWidth === width) return;
    width = innerWidth;
    const field = document.querySelector('[data-typing] :read-write:focus');
    if (field) return field.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    if (!middle?.element.isConnected || middle.scroller.scrollTop === 0) return;
    const { top, height } = middle.element.getBoundingClientRect();
    middle.scroller.scrollBy({ top: top + middle.fraction * height - innerHeight / 2, behavior: 'instant' });
  };
  document.addEventListener('scrollend', rememberMiddle, { capture: true, passive: true });
  addEventListener('resize', restoreMiddle);
}
