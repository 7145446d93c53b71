import { observeSize } from '../../platform/observeSize';
import { reactionTimeMs } from '../../platform/timeLimits';

/** The CSS property for the free space above dialogs, trays and menus. */
const headroomProperty = '--headroom';

/**
 * The free space before a message has appeared or disappeared, and until when a tap still refers to this old layout.
 */
let previousLayout = { headroom: '', validUntil: 0 };

/**
 * Moves dialogs, trays and menus down, so that the message fits above them. Returns a function that moves them back.
 */
export function reserveSpaceForMessage(message: HTMLElement): () => void {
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
 * Remembers the current layout, for taps that are already on their way. Call this just before a message appears or
 * disappears.
 */
export function rememberLayoutBeforeMessage(): void {
  // When one message replaces another, the layout before the first message stays remembered.
  if (performance.now() < previousLayout.validUntil) return;
  const headroom = document.documentElement.style.getPropertyValue(headroomProperty);
  previousLayout = { headroom, validUntil: performance.now() + reactionTimeMs };
}

/**
 * Returns the element that the shopper wanted to tap. Just after a message has moved everything, that is the element
 * that was at this point before.
 */
export function findElementBeforeMessage(x: number, y: number, time: number): Element | null {
  if (time > previousLayout.validUntil) return document.elementFromPoint(x, y);
  const { style } = document.documentElement;
  const headroom = style.getPropertyValue(headroomProperty);
  // Restores the previous layout for a moment, without drawing it.
  style.setProperty(headroomProperty, previousLayout.headroom);
  const element = document.elementsFromPoint(x, y).find((each) => !each.closest('[data-message]'));
  style.setProperty(headroomProperty, headroom);
  return element ?? null;
}
