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
  const touchAreasAbove: { readonly owner: HTMLElement; readonly side: string }[] = [];
  for (const element of document.elementsFromPoint(x, y) as HTMLElement[]) {
    const hasTouchArea = element.classList.contains(touch.touchArea as string);
    const side = hasTouchArea && findSideOfOutsidePoint(element.getBoundingClientRect(), x, y);
    if (!side) {
      const visibleControl = element.closest(controlSelector);
      if (visibleControl) cutTouchAreasOverControl(visibleControl, touchAreasAbove);
      return;
    }
    touchAreasAbove.push({ owner: element, side });
  }
});

/** Keeps touch areas from covering a neighbouring control. `side` is the side of `owner` on which the control lies. */
function cutTouchAreasOverControl(
  control: Element,
  touchAreas: readonly { readonly owner: HTMLElement; readonly side: string }[],
): void {
  for (const { owner, side } of touchAreas) {
    if (!control.contains(owner)) owner.style.setProperty(`--reach-${side}`, '0');
  }
}

/** Returns the side of a box on which a point lies, or undefined if the point is inside the box. */
function findSideOfOutsidePoint({ left, top, right, bottom }: DOMRect, x: number, y: number): string | undefined {
  if (y < top) return 'top';
  if (y > bottom) return 'bottom';
  if (x < left) return 'left';
  return x > right ? 'right' : undefined;
}
