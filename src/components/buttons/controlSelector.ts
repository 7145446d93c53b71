import css from './Pressable.module.css';
import touch from './touchArea.module.css';

/** Matches the elements that handle presses themselves. */
export const controlSelector = `button:not(.${css.keyboardButton}), a, input, select, textarea, label, .${css.area}`;

/**
 * The touch area of a small control is larger than the control, so it can cover a part of its neighbour, and the
 * browser gives a tap to the element that was drawn last. When the pointer is on a visible control, touch areas of
 * other controls above it are cut off on that side. "pointerover" comes early enough: the browser looks for the pressed
 * element after it.
 */
globalThis.document?.addEventListener('pointerover', ({ clientX: x, clientY: y }) => {
  const touchAreas = new Map<HTMLElement, string>();
  for (const element of document.elementsFromPoint(x, y) as HTMLElement[]) {
    const side =
      element.classList.contains(touch.touchArea as string) &&
      findSideOfOutsidePoint(element.getBoundingClientRect(), x, y);
    if (side) {
      touchAreas.set(element, side);
      continue;
    }
    const control = element.closest(controlSelector);
    for (const [touchArea, side] of touchAreas)
      if (control && !control.contains(touchArea)) touchArea.style.setProperty(`--reach-${side}`, '0');
    return;
  }
});

/** Returns the side of a box on which a point lies, or undefined if the point is inside the box. */
function findSideOfOutsidePoint({ left, top, right, bottom }: DOMRect, x: number, y: number): string | undefined {
  if (y < top) return 'top';
  if (y > bottom) return 'bottom';
  if (x < left) return 'left';
  return x > right ? 'right' : undefined;
}
