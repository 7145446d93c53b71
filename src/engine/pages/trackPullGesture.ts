interface Pull {
  /** The element in which the gesture can begin. Default: the parent of the control. */
  readonly area?: HTMLElement | null | undefined;
  /** Releasing the page refreshes it if the page was moved at least this far. */
  readonly refreshAtPx: number;
  /** How far the page stays moved down during the refresh. */
  readonly refreshingOffsetPx: number;
  /** Refreshes the page. The page moves back when the promise resolves. */
  refresh(): Promise<void>;
  /** Called with true when the gesture begins, and with false when everything is back in place. */
  onActive(active: boolean): void;
}

/** The page moves half as far as the finger, which feels like pulling a spring. */
const resistance = 0.5;
/** If the finger moves back up by this distance, the gesture is cancelled. */
const cancelDistancePx = 12;

/**
 * Lets the shopper pull down `control` and all elements after it, as long as everything around the finger is scrolled
 * to its top. In the result, `refresh` starts a refresh without a gesture, and `end` removes the event listeners.
 */
export function trackPullGesture(
  control: HTMLElement,
  { refreshAtPx, refreshingOffsetPx, refresh, onActive, ...pull }: Pull,
) {
  const area = pull.area ?? control.parentElement ?? control;
  let start: Touch | undefined;
  let furthest = 0;
  let refreshing = false;

  const moveTo = (distance: number, smoothly = true) => {
    for (const { style } of movedBy(control)) {
      style.transition = smoothly ? 'translate 150ms ease-out' : '';
      style.translate = distance > 0 ? `0 ${distance}px` : '';
    }
    const above = control.previousElementSibling;
    // A collapsing header above the control grows into the gap, so that no empty space is visible.
    if (above instanceof HTMLElement && above.dataset.stretch !== undefined) {
      above.style.setProperty('--pulled', String(distance));
      above.style.setProperty('--pull-time', smoothly ? '150ms' : '0s');
    }
  };
  const release = () => {
    start = undefined;
    furthest = 0;
    moveTo(0);
    onActive(false);
  };
  const cancel = () => {
    if (!refreshing && furthest > 0) release();
  };
  const run = async () => {
    if (refreshing) return;
    refreshing = true;
    onActive(true);
    moveTo(refreshingOffsetPx);
    await refresh();
    refreshing = false;
    release();
  };
  const onStart = ({ touches, target }: TouchEvent) => {
    cancel();
    start = touches.length === 1 && isAtTop(target as Element) ? touches[0] : undefined;
  };
  const onMove = (event: TouchEvent) => {
    const [touch] = event.touches;
    if (!start || !touch || refreshing) return;
    const down = touch.clientY - start.clientY;
    if (furthest === 0) {
      // The first movement decides: if it goes up or sideways, the browser scrolls as usual.
      if (down <= Math.abs(touch.clientX - start.clientX)) start = undefined;
      else onActive(true);
    }
    if (!start) return;
    // Another such control further out must not react to the same gesture.
    event.stopPropagation();
    if (event.cancelable) event.preventDefault();
    furthest = Math.max(furthest, down);
    if (down < furthest - cancelDistancePx) release();
    else moveTo(Math.min(down * resistance, refreshAtPx * 1.5), false);
  };
  const onEnd = () => {
    if (!start || refreshing || furthest === 0) return;
    if (furthest * resistance >= refreshAtPx) void run();
    else release();
  };

  const going = new AbortController();
  const { signal } = going;
  area.addEventListener('touchstart', onStart, { passive: true, signal });
  area.addEventListener('touchmove', onMove, { passive: false, signal });
  area.addEventListener('touchend', onEnd, { signal });
  area.addEventListener('touchcancel', cancel, { signal });
  return {
    refresh: run,
    end() {
      going.abort();
      moveTo(0);
    },
  };
}

function movedBy(control: HTMLElement): readonly HTMLElement[] {
  const moved = [...control.children] as HTMLElement[];
  for (let next = control.nextElementSibling; next; next = next.nextElementSibling) moved.push(next as HTMLElement);
  return moved;
}

function isAtTop(from: Element): boolean {
  for (let element: Element | null = from; element; element = element.parentElement) {
    // Elements that handle the finger's movement themselves, such as maps, can't be pulled.
    if (element.scrollTop > 0 || getComputedStyle(element).touchAction === 'none') return false;
  }
  return true;
}
