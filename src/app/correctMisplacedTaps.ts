import { controlSelector } from '../components/buttons/controlSelector';
import type { PageContent } from '../engine/pages/PageContent';
import { maxTapMs, reactionTimeMs } from '../platform/timeLimits';
import { findElementBeforeMessage } from '../services/messages/headroom';

/** How far apart repeated taps of a finger may be and still be meant for the same control. */
const maxFingerDriftPx = 30;

/** What a tap, or several taps in a row, are meant for. */
interface Aim {
  readonly x: number;
  readonly y: number;
  readonly name: string;
  /** The control that was under the finger. Undefined if its page has been replaced since. */
  readonly control?: Element;
  /** The dialog or tray that contains the control. */
  readonly overlay?: Element | null;
}

let aim: Aim | undefined;
let lastTapAt = Number.NEGATIVE_INFINITY;

/**
 * The controls of a page that has just been replaced. Until the time in `replacedUntil`, taps are still meant for them,
 * because the shopper needs a moment to notice the new page.
 */
let replacedControls: readonly { readonly name: string; readonly box: DOMRect }[] = [];
let replacedUntil = 0;

/**
 * Makes taps press what the shopper has aimed at, although the page changes under the finger. Taps in a row are meant
 * for the control that was there at the first of them.
 * A control that has moved, because something above it has opened, is pressed all the same. If the control has
 * disappeared, the taps do nothing: one tap too many on "minus" doesn't press the "Add" button that replaces it. After
 * a dialog or tray has closed, taps soon press the page behind it.
 */
export function correctMisplacedTaps(): void {
  document.addEventListener('pointerdown', rememberAim, { capture: true });
  // The finger scrolls instead of tapping.
  document.addEventListener('pointercancel', () => {
    aim = undefined;
  });
  // `mousedown` moves the focus into a field, and `click` presses a button.
  for (const type of ['mousedown', 'click'] as const)
    document.addEventListener(type, redirectOrBlockClick, { capture: true });
}

/**
 * Ignores taps that were aimed at the cached copy of the first page, but hit the new page, which has just replaced the
 * copy. Returns a function that stops this.
 */
export function ignoreTapsMeantForCachedPage(content: Pick<PageContent, 'current' | 'subscribe'>): () => void {
  const unsubscribe = content.subscribe(() => {
    if (content.current().remembered) return;
    unsubscribe();
    // The logo still covers the copy, so nobody has aimed at its controls.
    if (document.getElementById('splash')) return;
    // The copy's controls stay in the document until the new page is drawn.
    replacedControls = findControlsOfCachedPage();
    // The finger may already be on the screen.
    if (aim) aim = findAimOnReplacedPage(aim);
    replacedUntil = Number.POSITIVE_INFINITY;
    requestAnimationFrame(() => {
      replacedUntil = performance.now() + reactionTimeMs;
    });
  });
  return unsubscribe;
}

/** Returns the controls with their positions. Those of bars come last, because bars cover the scrolled content. */
function findControlsOfCachedPage(): typeof replacedControls {
  const controlsInBody = document.querySelectorAll(`[data-remembered] main :is(${controlSelector})`);
  const controlsInBars = document.querySelectorAll(`[data-remembered] :is(${controlSelector}):not(main *)`);
  return [...controlsInBody, ...controlsInBars].map((control) => ({
    name: labelOf(control),
    box: control.getBoundingClientRect(),
  }));
}

function rememberAim({ clientX: x, clientY: y, timeStamp }: PointerEvent): void {
  const last = aim;
  const isRepeatedTap =
    last !== undefined &&
    timeStamp - lastTapAt < reactionTimeMs &&
    Math.hypot(x - last.x, y - last.y) < maxFingerDriftPx;
  // Further taps are meant for the same control, even if it has moved or disappeared. If the first tap hit no control,
  // the next one is a new attempt.
  if (isRepeatedTap && last.control?.matches(controlSelector) && !isStillUnderFinger(last)) {
    // After a dialog has closed, the taps don't count as repeated for long, and soon press the page behind it.
    if (!last.overlay || isReachable(last.overlay)) lastTapAt = timeStamp;
    return;
  }
  lastTapAt = timeStamp;
  // The event's target may be wrong: a message that has just appeared or disappeared moves the controls.
  const control = closestControlOrElement(findElementBeforeMessage(x, y, timeStamp));
  aim = { x, y, name: labelOf(control), control, overlay: control.closest('[data-overlay]') };
  if (timeStamp < replacedUntil) aim = findAimOnReplacedPage(aim);
}

function redirectOrBlockClick(event: MouseEvent): void {
  // Keyboards and screen readers press a control without a finger.
  const isByFinger = event.detail > 0 && event.timeStamp - lastTapAt < maxTapMs;
  if (!aim || !isByFinger || isStillUnderFinger(aim)) return;
  const { control, name } = aim;
  const pressed = closestControlOrElement(event.target as Element);
  const isMeant = isReachable(control) ? pressed === control : labelOf(pressed) === name;
  if (isMeant) return;
  event.preventDefault();
  event.stopPropagation();
  // `mousedown` is only blocked. The click then presses the right control, if it still exists.
  if (event.type !== 'click' || !isReachable(control) || !(control instanceof HTMLElement)) return;
  control.focus();
  control.click();
}

/** Returns what a tap would have hit on the page that has just been replaced. */
function findAimOnReplacedPage(newAim: Aim): Aim {
  const { x, y, overlay } = newAim;
  // Dialogs and trays stay open when the page below them is replaced.
  if (overlay) return newAim;
  const isAround = (box: DOMRect) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
  return { x, y, name: replacedControls.findLast(({ box }) => isAround(box))?.name ?? '' };
}

/**
 * Whether a control is still there to be pressed. A control on a page that slides off the screen is not. A control that
 * is only covered by a placeholder is.
 */
function isReachable(control: Element | undefined): control is Element {
  return control?.isConnected === true && !control.closest('[inert]:not([data-covered])');
}

function isStillUnderFinger({ control, x, y }: Aim): boolean {
  return isReachable(control) && closestControlOrElement(document.elementFromPoint(x, y)) === control;
}

/** `elementFromPoint` returns null for a point outside the window. */
function closestControlOrElement(target: Element | null): Element {
  return target?.closest(controlSelector) ?? target ?? document.documentElement;
}

function labelOf(control: Element): string {
  return control.ariaLabel ?? control.textContent ?? '';
}
