import { observeSize } from '../../platform/observeSize';
import { reactionTimeMs } from '../../platform/timeLimits';

/** Dialogs, trays and menus begin so far below the top of the screen. */
const headroomProperty = '--headroom';

/** How it was before a message came or went, for fingers that were on their way then. */
let before = { headroom: '', end: 0 };

/** Keeps the top of the screen free for a message, which stands there. The result gives it back. */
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

/** Call it just before a message changes what lies where. */
export function rememberLayoutBeforeMessage(): void {
  // One message may take the place of another.
  if (performance.now() < before.end) return;
  const headroom = document.documentElement.style.getPropertyValue(headroomProperty);
  before = { headroom, end: performance.now() + reactionTimeMs };
}

/** What a finger aims at that comes down on this place at that time: for a glance it is what was there before a message. */
export function elementBeforeMessage(x: number, y: number, time: number): Element | null {
  if (time > before.end) return document.elementFromPoint(x, y);
  const { style } = document.documentElement;
  const headroom = style.getPropertyValue(headroomProperty);
  style.setProperty(headroomProperty, before.headroom);
  const found = document.elementsFromPoint(x, y).find((element) => !element.closest('[data-message]'));
  style.setProperty(headroomProperty, headroom);
  return found ?? null;
}
