/** Whoever taps again so soon, in milliseconds, has not seen yet what became of the tap before. */
const glance = 500;
/** So far a tapping finger strays, in pixels. */
const stray = 30;
/** No tap lasts longer than so many milliseconds. */
const longest = 1000;

/** What several taps in a row are meant for. */
interface Aim {
  readonly control: Element;
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/**
 * Taps in a row are meant for what was there at the first of them. When something else has taken its place meanwhile, the
 * others do nothing: the last tap on a minus doesn't put the product into the cart again.
 */
export function ignoreLateTaps(page: Document): void {
  let aim: Aim | undefined;
  let time = Number.NEGATIVE_INFINITY;

  const look = ({ target, clientX: x, clientY: y, timeStamp }: PointerEvent) => {
    const goesOn = aim && timeStamp - time < glance && Math.hypot(x - aim.x, y - aim.y) < stray;
    time = timeStamp;
    if (aim && goesOn && !isThere(aim.control)) return;
    const control = controlAt(target as Element);
    aim = { control, name: nameOf(control), x, y };
  };
  const check = (event: MouseEvent) => {
    // Keys and screen readers press without a finger.
    const isByFinger = event.detail > 0 && event.timeStamp - time < longest;
    if (!aim || !isByFinger || isThere(aim.control)) return;
    if (nameOf(controlAt(event.target as Element)) === aim.name) return;
    event.preventDefault();
    event.stopPropagation();
  };
  page.addEventListener('pointerdown', look, { capture: true });
  // The first gives a field the focus, the second presses.
  for (const type of ['mousedown', 'click'] as const) page.addEventListener(type, check, { capture: true });
}

/** What leaves the screen is out of reach before it is gone. */
function isThere(control: Element): boolean {
  return control.isConnected && !control.closest('[inert]');
}

function controlAt(target: Element): Element {
  return target.closest('button, a, input, select, textarea, label') ?? target;
}

export function nameOf(control: Element): string {
  return control.ariaLabel ?? control.textContent ?? '';
}
