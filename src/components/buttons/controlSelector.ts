import touch from './touchArea.module.css';
import css from './UnstyledButton.module.css';

/** Matches the elements that handle presses themselves. */
export const controlSelector = `button:not(.${css.keyboardButton}), a, input, select, textarea, label, .${css.area}`;

/**
 * Makes sure that a tap on a visible control presses that control. The touch area of a small control is larger than the
 * control itself, so it can cover a part of a neighbour. This listener removes the side of the touch area that covers
 * the neighbour. "pointerover" is early enough, because the browser determines the pressed element after this event.
 */
globalThis.document?.addEventListener('pointerover', ({ clientX: x, clientY: y }) => {
  const elements = document.elementsFromPoint(x, y) as HTMLElement[];
  // The elements above the first visible one only reach the finger with their touch areas.
  const visibleIndex = elements.findIndex((element) => findSideOfTouchArea(element, x, y) === undefined);
  const visibleControl = elements[visibleIndex]?.closest(controlSelector);
  if (!visibleControl) return;
  for (const element of elements.slice(0, visibleIndex)) {
    const side = findSideOfTouchArea(element, x, y);
    if (!visibleControl.contains(element)) element.style.setProperty(`--reach-${side}`, '0');
  }
});

/**
 * Returns the side on which the touch area of an element reaches a point outside of the element itself. Returns
 * undefined if the point is inside the element, or if the element has no touch area.
 */
function findSideOfTouchArea(element: HTMLElement, x: number, y: number): string | undefined {
  if (!element.classList.contains(touch.touchArea as string)) return undefined;
  const { left, top, right, bottom } = element.getBoundingClientRect();
  if (y < top) return 'top';
  if (y > bottom) return 'bottom';
  if (x < left) return 'left';
  return x > right ? 'right' : undefined;
}
