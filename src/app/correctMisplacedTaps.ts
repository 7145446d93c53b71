import { controlSelector } from '../components/buttons/controlSelector';
import type { PageContent } from '../engine/pages/PageContent';
import { maxTapMs, reactionTimeMs } from '../platform/timeLimits';
import { findTapTarget } from '../services/messages/headroom';

/** Two quick taps that are at most this far apart count as taps on the same control. */
const maxFingerDriftPx = 30;

/** The control that the shopper wants to press with a tap, or with several quick taps. */
interface Aim {
  readonly x: number;
  readonly y: number;
  /** When the latest tap on this control began, on the clock of `performance.now()`. */
  readonly tappedAt: number;
  /** The label of the control. */
  readonly name: string;
  /** The control that was under the finger. Undefined if its page has been replaced since. */
  readonly control?: Element;
  /** The dialog or tray that contains the control. */
  readonly overlay?: Element | null;
}

let latestAim: Aim | undefined;

/**
 * The cached copy of the first page, after the new page has replaced it. The shopper needs a moment to notice the new
 * page, and until then taps what was on the cached page.
 */
interface ReplacedPage {
  readonly controls: readonly { readonly name: string; readonly box: DOMRect }[];
  /**
   * When we assume that the shopper has seen the new page, as a `performance.now()` timestamp. `Infinity` until the
   * page is drawn.
   */
  newPageNoticedAt: number;
}

let replacedPage: ReplacedPage | undefined;

/**
 * Makes each tap press the control that the shopper meant, even if the page changes under the finger. Quick taps on the
 * same point are meant for the control that was there at the first tap. If this control has moved, because something
 * above it has opened, it is still pressed. If it has disappeared, the taps do nothing: one tap too many on "minus"
 * doesn't press the "Add" button that replaces it. After a dialog or tray has closed, taps are ignored for a moment,
 * and then reach the page behind it.
 */
export function redirectTapsAfterLayoutShift(): void {
  document.addEventListener('pointerdown', rememberAim, { capture: true });
  // The browser sends this event when the finger scrolls instead of tapping.
  document.addEventListener('pointercancel', () => {
    latestAim = undefined;
  });
  // Both events are checked, because `mousedown` moves the focus into a field, and `click` presses a button.
  for (const type of ['mousedown', 'click'] as const) document.addEventListener(type, correctTap, { capture: true });
}

/**
 * Remembers where the controls of the cached page were when the new page replaces it, so that `findAim` can find out
 * which control the shopper meant to tap. Returns a function that stops watching for the new page.
 */
export function rememberCachedControls(content: Pick<PageContent, 'current' | 'subscribe'>): () => void {
  const unsubscribe = content.subscribe(() => {
    if (content.current().cachedCopy) return;
    unsubscribe();
    // While the logo still covers the cached page, nobody can have tapped a control of that page on purpose.
    const wasCovered = document.getElementById('splash') !== null;
    if (!wasCovered) rememberReplacedPage();
  });
  return unsubscribe;
}

/**
 * Call this when the content of the new page has arrived, but React hasn't drawn it yet. The controls of the cached page
 * are then still in the document.
 */
function rememberReplacedPage(): void {
  replacedPage = createReplacedPage();
  // The shopper may press a control on the cached page and release it after the new page has appeared. The tap is still
  // meant for the control that was pressed.
  if (latestAim) latestAim = findAimOnReplacedPage(latestAim, replacedPage.controls);
}

function createReplacedPage(): ReplacedPage {
  const page: ReplacedPage = { controls: findCachedControls(), newPageNoticedAt: Number.POSITIVE_INFINITY };
  // Drawing the new page may take a while on a slow phone. Until then, the cached page is still on the screen.
  requestAnimationFrame(() => {
    page.newPageNoticedAt = performance.now() + reactionTimeMs;
  });
  return page;
}

/**
 * Returns the names and positions of all controls on the cached page, in the order in which they are stacked. Bars lie
 * on top of the scrolled content, so their controls come last.
 */
function findCachedControls(): ReplacedPage['controls'] {
  const controlsInBody = document.querySelectorAll(`[data-cached-copy] main :is(${controlSelector})`);
  const controlsInBars = document.querySelectorAll(`[data-cached-copy] :is(${controlSelector}):not(main *)`);
  return [...controlsInBody, ...controlsInBars].map((control) => ({
    name: labelOf(control),
    box: control.getBoundingClientRect(),
  }));
}

/** Remembers which control the tap is meant for, because the page may change before the finger leaves the screen. */
function rememberAim(event: PointerEvent): void {
  const previousAim = latestAim;
  const isRepeated = previousAim !== undefined && isRepeatedTap(event, previousAim);
  latestAim = isRepeated ? extendAim(previousAim, event.timeStamp) : findAim(event);
}

/**
 * Extends the time in which another tap counts as a repetition of the first one. If the first tap was in a dialog that
 * has closed since, the time isn't extended, so that the shopper can soon use the page behind the dialog.
 */
function extendAim(aim: Aim, tappedAt: number): Aim {
  const isOverlayClosed = aim.overlay && !isReachable(aim.overlay);
  return isOverlayClosed ? aim : { ...aim, tappedAt };
}

/**
 * Whether this tap repeats an earlier tap on a control that has since moved or disappeared. If the earlier tap hit no
 * control, this tap is not a repetition.
 */
function isRepeatedTap({ clientX, clientY, timeStamp }: PointerEvent, aim: Aim): boolean {
  const isClose = Math.hypot(clientX - aim.x, clientY - aim.y) < maxFingerDriftPx;
  const isSoon = timeStamp - aim.tappedAt < reactionTimeMs;
  const isOnControl = aim.control?.matches(controlSelector) ?? false;
  return isClose && isSoon && isOnControl && !isStillUnderFinger(aim);
}

function findAim({ clientX: x, clientY: y, timeStamp }: PointerEvent): Aim {
  // The event's target may be wrong: a message that has just appeared or disappeared moves the controls.
  const control = closestControl(findTapTarget(x, y, timeStamp));
  const overlay = control.closest('[data-overlay]');
  const aim = { x, y, tappedAt: timeStamp, name: labelOf(control), control, overlay };
  if (!replacedPage || timeStamp >= replacedPage.newPageNoticedAt) return aim;
  return findAimOnReplacedPage(aim, replacedPage.controls);
}

/** Returns what the tap would have hit on the page that has just been replaced. */
function findAimOnReplacedPage(aim: Aim, controls: ReplacedPage['controls']): Aim {
  const { x, y, tappedAt, overlay } = aim;
  // A dialog or tray stays open when the page below it is replaced, so the control that the shopper aimed at is still
  // there.
  if (overlay) return aim;
  const isAround = (box: DOMRect) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
  return { x, y, tappedAt, name: controls.findLast(({ box }) => isAround(box))?.name ?? '' };
}

/**
 * If the page has changed under the shopper's finger, blocks the `mousedown` or `click` on the wrong control. On
 * `click`, also presses the intended control, if that is still possible.
 */
function correctTap(event: MouseEvent): void {
  if (!latestAim || isMeantForTarget(event, latestAim)) return;
  event.preventDefault();
  event.stopPropagation();
  const { control } = latestAim;
  // A tap sends a `mousedown` and then a `click`. The intended control is pressed only once, on `click`.
  if (event.type !== 'click' || !isReachable(control) || !(control instanceof HTMLElement)) return;
  control.focus();
  control.click();
}

function isMeantForTarget({ detail, timeStamp, target }: MouseEvent, aim: Aim): boolean {
  // Only a tap can hit the wrong control, when the layout moves under the finger. Keyboards and screen readers always
  // press the intended one.
  const isByFinger = detail > 0 && timeStamp - aim.tappedAt < maxTapMs;
  if (!isByFinger || isStillUnderFinger(aim)) return true;
  const pressed = closestControl(target as Element);
  // If the control has been replaced, a control with the same label counts as the same one.
  return isReachable(aim.control) ? pressed === aim.control : labelOf(pressed) === aim.name;
}

/**
 * Whether a control can still be pressed. This is false for a control on a page that is sliding off the screen, and
 * true for one that is only covered by a placeholder.
 */
function isReachable(control: Element | undefined): control is Element {
  return control?.isConnected === true && !control.closest('[inert]:not([data-covered])');
}

function isStillUnderFinger({ control, x, y }: Aim): boolean {
  return isReachable(control) && closestControl(document.elementFromPoint(x, y)) === control;
}

/**
 * Returns the control that contains `target`, or `target` itself if there is none. `target` is null if the tapped point
 * is outside the window.
 */
function closestControl(target: Element | null): Element {
  return target?.closest(controlSelector) ?? target ?? document.documentElement;
}

function labelOf(control: Element): string {
  return control.ariaLabel ?? control.textContent ?? '';
}
