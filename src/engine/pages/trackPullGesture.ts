interface Pull {
  /** Where it begins; the parent of the control when not given. */
  readonly area?: HTMLElement | null | undefined;
  /** So many pixels down, letting go starts the refresh. */
  readonly refreshAtPx: number;
  /** So far down everything stays meanwhile. */
  readonly refreshingOffsetPx: number;
  /** It ends with the promise. */
  refresh(): Promise<void>;
  /** From the first movement until everything is back in its place. */
  onActive(active: boolean): void;
}

/** Everything moves half as far as the finger: it should feel held. */
const resistance = 0.5;
/** A finger that turns back by so many pixels has changed its mind. */
const cancelDistancePx = 12;

/**
 * Lets the shopper pull down what is in `control` and all that follows it, while everything that scrolls around the
 * finger is at its top. `refresh` does the same without a finger, and `end` ends that.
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
    // A head that can stretch fills the gap.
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
      // The first movement decides: an ordinary scroll and a swipe to the side go on without us.
      if (down <= Math.abs(touch.clientX - start.clientX)) start = undefined;
      else onActive(true);
    }
    if (!start) return;
    // Nor does another control around this one act.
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
    // What is moved by the finger itself, such as a map, is not for pulling.
    if (element.scrollTop > 0 || getComputedStyle(element).touchAction === 'none') return false;
  }
  return true;
}
