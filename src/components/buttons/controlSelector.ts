import css from './Pressable.module.css';
import touch from './touchArea.module.css';

/** What takes a press itself. */
export const controlSelector = `button:not(.${css.keyboardButton}), a, input, select, textarea, label, .${css.area}`;

/**
 * Touch areas are larger than what is seen, and the browser gives a press to whatever was drawn last. A finger on the face
 * of one control, under the area of another, ends that area on this side. The browser looks for what it presses only
 * afterwards.
 */
globalThis.document?.addEventListener('pointerover', ({ clientX: x, clientY: y }) => {
  const areas = new Map<HTMLElement, string>();
  for (const element of document.elementsFromPoint(x, y) as HTMLElement[]) {
    const side =
      element.classList.contains(touch.touchArea as string) &&
      findSideOfOutsidePoint(element.getBoundingClientRect(), x, y);
    if (side) {
      areas.set(element, side);
      continue;
    }
    const face = element.closest(controlSelector);
    for (const [area, side] of areas) if (face && !face.contains(area)) area.style.setProperty(`--reach-${side}`, '0');
    return;
  }
});

/** On which side of a box a point lies that isn't inside. */
function findSideOfOutsidePoint({ left, top, right, bottom }: DOMRect, x: number, y: number): string | undefined {
  if (y < top) return 'top';
  if (y > bottom) return 'bottom';
  if (x < left) return 'left';
  return x > right ? 'right' : undefined;
}
