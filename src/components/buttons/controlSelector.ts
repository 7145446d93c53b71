import touch from './touchArea.module.css';
import css from './UnstyledButton.module.css';

/** The CSS selector for controls: elements that react to presses themselves, such as buttons, links and fields. */
export const controlSelector = `button:not(.${css.keyboardButton}), a, input, select, textarea, label, .${css.area}`;

/**
 * Makes sure that a tap on a visible control presses that control. The touch area of a small control is larger than the
 * control, so it can cover a part of a neighbouring control. This listener removes the side of the touch area that
 * covers the neighbour. It listens to "pointerover", because the browser sends this event before it determines the
 * pressed element.
 */
globalThis.document?.addEventListener('pointerover', ({ clientX: x, clientY: y }) => {
  const elements = document.elementsFromPoint(x, y) as HTMLElement[];
  // `elements` contains all elements at this point, topmost first. The elements before `visibleIndex` aren't visible
  // here: only their enlarged touch areas reach this point.
  const visibleIndex = elements.findIndex((element) => findSideOfTouchArea(element, x, y) === undefined);
  const visibleControl = elements[visibleIndex]?.closest(controlSelector);
  if (!visibleControl) return;
  for (const element of elements.slice(0, visibleIndex)) {
    const side = findSideOfTouchArea(element, x, y);
    if (!visibleControl.contains(element)) element.style.setProperty(`--reach-${side}`, '0');
  }
});

/**
 * An element's touch area can be larger than the element. If the point is outside the element, returns the side of the
 * element on which the point lies. Returns undefined if the point is inside the element, or if the element has no touch
 * area.
 */
function findSideOfTouchArea(element: HTMLElement, x: number, y: number): string | undefined {
  if (!element.classList.contains(touch.touchArea as string)) return undefined;
  const { left, top, right, bottom } = element.getBoundingClientRect();
  if (y < top) return 'top';
  if (y > bottom) return 'bottom';
  if (x < left) return 'left';
  return x > right ? 'right' : undefined;
}
