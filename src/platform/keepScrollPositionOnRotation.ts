/**
 * Keeps the element in the middle of the screen there when the phone is rotated, or keeps the focused text field in
 * view. Browsers keep the scroll position when content above changes its height, but not when the window changes its
 * width.
 */
export function keepScrollPositionOnRotation(): void {
  let width = innerWidth;
  let place: { readonly scroller: Element; readonly seen: Element; readonly part: number } | undefined;
  const look = ({ target: scroller }: Event) => {
    // Only vertical scroll positions are kept.
    if (!(scroller instanceof Element) || scroller.scrollTop === 0) return;
    // A quarter from the left: in a grid with two columns, the exact middle would be the gap between the tiles.
    const seen = document.elementFromPoint(innerWidth / 4, innerHeight / 2);
    if (!seen || !scroller.contains(seen)) return;
    const { top, height } = seen.getBoundingClientRect();
    place = { scroller, seen, part: (innerHeight / 2 - top) / height };
  };
  const turn = () => {
    if (innerWidth === width) return;
    width = innerWidth;
    const field = document.querySelector('[data-typing] :read-write:focus');
    if (field) return field.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    if (!place?.seen.isConnected || place.scroller.scrollTop === 0) return;
    const { top, height } = place.seen.getBoundingClientRect();
    place.scroller.scrollBy({ top: top + place.part * height - innerHeight / 2, behavior: 'instant' });
  };
  document.addEventListener('scrollend', look, { capture: true, passive: true });
  addEventListener('resize', turn);
}
