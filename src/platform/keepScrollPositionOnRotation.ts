/**
 * What the shopper sees stays in the middle of the screen when the phone is turned, and a field in sight that is just
 * being filled in. Browsers see to that where something above it changes its height, but not when the whole window
 * does.
 */
export function keepScrollPositionOnRotation(): void {
  let width = innerWidth;
  let place: { readonly scroller: Element; readonly seen: Element; readonly part: number } | undefined;
  const look = ({ target: scroller }: Event) => {
    // What moves to the side has no place to keep.
    if (!(scroller instanceof Element) || scroller.scrollTop === 0) return;
    // In a grid the middle would lie between two tiles.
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
