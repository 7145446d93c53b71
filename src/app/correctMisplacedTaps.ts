import { controlSelector } from '../components/buttons/controlSelector';
import type { PageContent } from '../engine/pages/PageContent';
import { maxTapMs, reactionTimeMs } from '../platform/timeLimits';
import { findElementBeforeMessage } from '../services/messages/headroom';

/** So far a tapping finger strays, in pixels. */
const maxFingerDriftPx = 30;

/** What several taps in a row are meant for. */
interface Aim {
  readonly x: number;
  readonly y: number;
  readonly name: string;
  /** None on a page that another one has replaced. */
  readonly control?: Element;
  /** The dialog or tray that it is in. */
  readonly overlay?: Element | null;
}

let aim: Aim | undefined;
let lastTapAt = Number.NEGATIVE_INFINITY;

/** The controls of a page that another one has just replaced. Fingers go by them until the time in `replacedUntil`. */
let replacedControls: readonly { readonly name: string; readonly box: DOMRect }[] = [];
let replacedUntil = 0;

/**
 * A tap is meant for what the shopper has seen, and taps in a row for what was there at the first of them. What moves away
 * under the finger, because something above it opens, is pressed all the same. When it is gone, they do nothing: the last
 * tap on a minus doesn't put the product into the cart again. But what has closed takes no more taps than a shopper needs
 * to see the page behind it.
 */
export function correctMisplacedTaps(): void {
  document.addEventListener('pointerdown', rememberAim, { capture: true });
  // The finger scrolls.
  document.addEventListener('pointercancel', () => {
    aim = undefined;
  });
  // The first gives a field the focus, the second presses.
  for (const type of ['mousedown', 'click'] as const)
    document.addEventListener(type, redirectOrBlockClick, { capture: true });
}

/** The page of last time takes no taps. They are still meant for it when the new one comes just then. */
export function ignoreTapsMeantForCachedPage(content: Pick<PageContent, 'current' | 'subscribe'>): () => void {
  const leave = content.subscribe(() => {
    if (content.current().remembered) return;
    leave();
    // Nobody has seen what lay under the logo.
    if (document.getElementById('splash')) return;
    // They are still on the screen, until the new page is drawn. Bars come last: they lie over what has been scrolled.
    replacedControls = [`main :is(${controlSelector})`, `:is(${controlSelector}):not(main *)`]
      .flatMap((place) => [...document.querySelectorAll(`[data-remembered] ${place}`)])
      .map((control) => ({ name: labelOf(control), box: control.getBoundingClientRect() }));
    // The finger may be down already.
    if (aim) aim = findAimOnReplacedPage(aim);
    replacedUntil = Number.POSITIVE_INFINITY;
    requestAnimationFrame(() => {
      replacedUntil = performance.now() + reactionTimeMs;
    });
  });
  return leave;
}

function rememberAim({ clientX: x, clientY: y, timeStamp }: PointerEvent): void {
  const isNext = timeStamp - lastTapAt < reactionTimeMs && aim && Math.hypot(x - aim.x, y - aim.y) < maxFingerDriftPx;
  // Nobody goes on tapping on nothing, such as what still moved at the first tap.
  if (isNext && aim?.control?.matches(controlSelector) && !isStillUnderFinger(aim)) {
    if (!aim.overlay || isReachable(aim.overlay)) lastTapAt = timeStamp;
    return;
  }
  lastTapAt = timeStamp;
  // Not the event's target: its touch area may have ended just now.
  const control = closestControl(findElementBeforeMessage(x, y, timeStamp));
  aim = { x, y, name: labelOf(control), control, overlay: control.closest('[data-overlay]') };
  if (timeStamp < replacedUntil) aim = findAimOnReplacedPage(aim);
}

function redirectOrBlockClick(event: MouseEvent): void {
  // Keys and screen readers press without a finger.
  const isByFinger = event.detail > 0 && event.timeStamp - lastTapAt < maxTapMs;
  if (!aim || !isByFinger || isStillUnderFinger(aim)) return;
  const { control, name } = aim;
  const pressed = closestControl(event.target as Element);
  const isMeant = isReachable(control) ? pressed === control : labelOf(pressed) === name;
  if (isMeant) return;
  event.preventDefault();
  event.stopPropagation();
  if (event.type !== 'click' || !isReachable(control) || !(control instanceof HTMLElement)) return;
  control.focus();
  control.click();
}

function findAimOnReplacedPage(now: Aim): Aim {
  const { x, y, overlay } = now;
  // What lies over the page stays when that is replaced.
  if (overlay) return now;
  const isAround = (box: DOMRect) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
  return { x, y, name: replacedControls.findLast(({ box }) => isAround(box))?.name ?? '' };
}

/** What leaves the screen is out of reach before it is gone. What a placeholder covers has not left. */
function isReachable(control: Element | undefined): control is Element {
  return control?.isConnected === true && !control.closest('[inert]:not([data-covered])');
}

function isStillUnderFinger({ control, x, y }: Aim): boolean {
  return isReachable(control) && closestControl(document.elementFromPoint(x, y)) === control;
}

/** Outside the window there is nothing but the page. */
function closestControl(target: Element | null): Element {
  return target?.closest(controlSelector) ?? target ?? document.documentElement;
}

function labelOf(control: Element): string {
  return control.ariaLabel ?? control.textContent ?? '';
}
