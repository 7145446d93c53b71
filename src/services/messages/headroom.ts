import { observeSize } from '../../platform/observeSize';
import { reactionTimeMs } from '../../platform/timeLimits';

/** The CSS property for the free space above dialogs, trays and menus. */
const headroomProperty = '--headroom';

/**
 * The free space before a message has appeared or disappeared, and until when a tap still refers to this old layout.
 */
let before = { headroom: '', end: 0 };

/**
 * Moves dialogs, trays and menus down, so that the message fits above them. Returns a function that moves them back.
 */
export function reserveSpaceForMessage(message: HTMLElement): () => void {
  const { style } = document.documentElement;
  const take = () =>
    style.setProperty(headroomProperty, `calc(env(safe-area-inset-top) + ${message.offsetHeight + 16}px)`);
  take();
  const leave = observeSize([message], take);
  return () => {
    leave();
    style.removeProperty(headroomProperty);
  };
}

/**
 * Remembers the current layout, for taps that are already on their way. Call this just before a message appears or
 * disappears.
 */
export function rememberLayoutBeforeMessage(): void {
  // When one message replaces another, the layout before the first message stays remembered.
  if (performance.now() < before.end) return;
  const headroom = document.documentElement.style.getPropertyValue(headroomProperty);
  before = { headroom, end: performance.now() + reactionTimeMs };
}

/**
 * Returns the element that the shopper wanted to tap. Just after a message has moved everything, that is the element
 * that was at this point before.
 */
export function elementBeforeMessage(x: number, y: number, time: number): Element | null {
  if (time > before.end) return document.elementFromPoint(x, y);
  const { style } = document.documentElement;
  const headroom = style.getPropertyValue(headroomProperty);
  style.setProperty(headroomProperty, before.headroom);
  const found = document.elementsFromPoint(x, y).find((element) => !element.closest('[data-message]'));
  style.setProperty(headroomProperty, headroom);
  return found ?? null;
}
