import { controlSelector } from '../components/buttons/controlSelector';
import type { PageContent } from '../engine/pages/PageContent';
import { maxTapMs, reactionTimeMs } from '../platform/timeLimits';
import { findElementMeantByTap } from '../services/messages/headroom';

/** How far apart repeated taps of a finger may be and still be meant for the same control. */
const maxFingerDriftPx = 30;

/** The control at which the shopper has aimed a tap, or several taps in a row. */
interface Aim {
  readonly x: number;
  readonly y: number;
  readonly name: string;
  /** The control that was under the finger. Undefined if its page has been replaced since. */
  readonly control?: Element;
  /** The dialog or tray that contains the control. */
  readonly overlay?: Element | null;
}

/** The aim of the latest tap, and the time at which taps in a row last began or continued. */
let aim: Aim | undefined;
let lastTapAt = Number.NEGATIVE_INFINITY;

/**
 * The controls of a page that has just been replaced. Until the time in `replacedUntil`, taps are still meant for them,
 * because the shopper needs a moment to notice the new page.
 */
let replacedControls: readonly { readonly name: string; readonly box: DOMRect }[] = [];
let replacedUntil = 0;

/**
 * Makes taps press the control at which the shopper has aimed, although the page changes under the finger. Taps in a
 * row are meant for the control that was there at the first of them. If that control has moved, because something above
 * it has opened, it is still pressed. If it has disappeared, the taps do nothing: one tap too many on "minus" doesn't
 * press the "Add" button that replaces it. After a dialog or tray has closed, taps soon press the page behind it.
 */
export function redirectOrBlockTapsOnMovedContent(): void {
  document.addEventListener('pointerdown', rememberAim, { capture: true });
  // The browser sends this event when the finger scrolls instead of tapping.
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
    // As long as the logo covers the cached copy, nobody can have aimed at its controls.
    if (document.getElementById('splash')) return;
    // The copy's controls stay in the document until the new page is drawn.
    replacedControls = findControlsOfCachedPage();
    // The finger may already be on the screen, and its tap is then meant for the cached copy.
    if (aim) aim = findAimOnReplacedPage(aim);
    replacedUntil = Number.POSITIVE_INFINITY;
    requestAnimationFrame(() => {
      replacedUntil = performance.now() + reactionTimeMs;
    });
  });
  return unsubscribe;
}

/**
 * Returns the controls with their positions. The controls of bars come last, because bars cover the scrolled content.
 */
function findControlsOfCachedPage(): typeof replacedControls {
  const controlsInBody = document.querySelectorAll(`[data-remembered] main :is(${controlSelector})`);
  const controlsInBars = document.querySelectorAll(`[data-remembered] :is(${controlSelector}):not(main *)`);
  return [...controlsInBody, ...controlsInBars].map((control) => ({
    name: labelOf(control),
    box: control.getBoundingClientRect(),
  }));
}

function rememberAim(event: PointerEvent): void {
  const { clientX: x, clientY: y, timeStamp } = event;
  const last = aim;
  // Further taps are meant for the same control, even if it has moved or disappeared. If the first tap hit no control,
  // the next one is a new attempt.
  if (last && isRepeatedTap(event, last) && last.control?.matches(controlSelector) && !isStillUnderFinger(last)) {
    // Each further tap extends the time in which taps count as repeated, unless the dialog of the first tap has closed.
    // After that, taps soon press the page behind the dialog.
    if (!last.overlay || isReachable(last.overlay)) lastTapAt = timeStamp;
    return;
  }
  lastTapAt = timeStamp;
  // The event's target may be wrong: a message that has just appeared or disappeared moves the controls.
  const control = closestControlOrElement(findElementMeantByTap(x, y, timeStamp));
  aim = { x, y, name: labelOf(control), control, overlay: control.closest('[data-overlay]') };
  if (timeStamp < replacedUntil) aim = findAimOnReplacedPage(aim);
}

function isRepeatedTap({ clientX, clientY, timeStamp }: PointerEvent, last: Aim): boolean {
  const isClose = Math.hypot(clientX - last.x, clientY - last.y) < maxFingerDriftPx;
  return isClose && timeStamp - lastTapAt < reactionTimeMs;
}

function redirectOrBlockClick(event: MouseEvent): void {
  // Keyboards and screen readers press a control without a finger.
  const isByFinger = event.detail > 0 && event.timeStamp - lastTapAt < maxTapMs;
  if (!aim || !isByFinger || isStillUnderFinger(aim)) return;
  const { control, name } = aim;
  const pressed = closestControlOrElement(event.target as Element);
  // If the control has been replaced, a control with the same label counts as the same one.
  const isMeant = isReachable(control) ? pressed === control : labelOf(pressed) === name;
  if (isMeant) return;
  event.preventDefault();
  event.stopPropagation();
  // A misdirected `mousedown` is only blocked. The `click` that follows it is redirected to the right control, if that
  // control still exists.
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
 * Whether a control can still be pressed. This is false for a control on a page that is sliding off the screen, and
 * true for one that is only covered by a placeholder.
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
