import { controls } from '../components/buttons/controls';
import type { PageContent } from '../engine/pages/PageContent';
import { nameOf } from '../platform/impatience';

/** So many milliseconds a finger is still on its way to what the shopper has seen before. */
const glance = 400;

/**
 * A tap is meant for the page of last time when the new one takes its place just then. It only does what it was meant for:
 * when something else lies there now, it does nothing.
 */
export function keepAim(content: Pick<PageContent, 'current' | 'subscribe'>): () => void {
  const leave = content.subscribe(() => {
    if (content.current().remembered) return;
    leave();
    // Nobody has seen what lay under the logo.
    if (document.getElementById('splash')) return;
    // They are still on the screen, until the new page is drawn.
    const before = [...document.querySelectorAll(`[data-remembered] :is(${controls})`)].map((control) => ({
      box: control.getBoundingClientRect(),
      name: nameOf(control),
    }));
    const ending = new AbortController();
    let end = Number.POSITIVE_INFINITY;
    requestAnimationFrame(() => {
      end = performance.now() + glance;
    });
    const check = (event: MouseEvent) => {
      const { clientX: x, clientY: y, timeStamp, detail } = event;
      if (timeStamp > end) return ending.abort();
      const aim = before.findLast(({ box }) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom);
      const control = (event.target as Element).closest(controls);
      // Keys and screen readers press without a finger.
      if (detail === 0 || !control || nameOf(control) === aim?.name) return;
      event.preventDefault();
      event.stopPropagation();
      // Whoever taps on and on hasn't looked yet.
      end = Math.max(end, timeStamp + glance);
    };
    const options = { capture: true, signal: ending.signal };
    for (const type of ['mousedown', 'click'] as const) document.addEventListener(type, check, options);
  });
  return leave;
}
