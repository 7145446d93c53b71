import { observeSize } from '../../platform/observeSize';
import { reactionTimeMs } from '../../platform/timeLimits';

/** The CSS property for the free space above dialogs, trays and menus. */
const headroomProperty = '--headroom';

/**
 * The layout before the latest message appeared or disappeared. The shopper may have aimed a tap at this layout, so
 * taps are handled as if it were still visible until `validUntil` (a time of `performance.now()`). `headroom` is the
 * free space above dialogs in this layout.
 */
let previousLayout = { headroom: '', validUntil: 0 };

/** Moves dialogs, trays and menus down, so that the message fits above them. Returns a function to move them back. */
export function movePanelsBelow(message: HTMLElement): () => void {
  const { style } = document.documentElement;
  const updateSpace = () =>
    style.setProperty(headroomProperty, `calc(env(safe-area-inset-top) + ${message.offsetHeight + 16}px)`);
  updateSpace();
  const stopObserving = observeSize([message], updateSpace);
  return () => {
    stopObserving();
    style.removeProperty(headroomProperty);
  };
}

/**
 * Remembers the current layout, because the shopper may already be about to tap something that the message will move.
 * Call this just before a message appears or disappears.
 */
export function rememberLayoutForLateTaps(): void {
  // When one message replaces another, the layout from before the first message is kept.
  if (performance.now() < previousLayout.validUntil) return;
  const headroom = document.documentElement.style.getPropertyValue(headroomProperty);
  previousLayout = { headroom, validUntil: performance.now() + reactionTimeMs };
}

/**
 * Returns the element that the shopper wanted to tap. If a message has just moved the elements on the screen, this is
 * the element that was at this point before.
 */
export function findTapTarget(x: number, y: number, time: number): Element | null {
  if (time > previousLayout.validUntil) return document.elementFromPoint(x, y);
  const { style } = document.documentElement;
  const headroom = style.getPropertyValue(headroomProperty);
  // Restores the previous layout for a moment, without drawing it.
  style.setProperty(headroomProperty, previousLayout.headroom);
  const element = document.elementsFromPoint(x, y).find((each) => !each.closest('[data-message]'));
  style.setProperty(headroomProperty, headroom);
  return element ?? null;
}
