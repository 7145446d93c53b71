interface Pull {
  /** The element in which the gesture can begin. Default: the parent of the control. */
  readonly area?: HTMLElement | null | undefined;
  /** How far the shopper must pull the page down so that releasing it starts a refresh. */
  readonly refreshAtPx: number;
  /** The distance by which the page stays pulled down while it refreshes. */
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
 * Lets the shopper pull down `control` and all elements after it, as long as every scroll container under the finger is
 * at its top. In the returned object, `refresh` starts a refresh without a gesture, and `end` removes the event
 * listeners.
 */
export function trackPullGesture(
  control: HTMLElement,
  { refreshAtPx, refreshingOffsetPx, refresh, onActive, area }: Pull,
) {
  const gestureArea = area ?? control.parentElement ?? control;
  let start: Touch | undefined;
  /** How far down the finger has been since `start`, in pixels. It is 0 until the first movement. */
  let maxDistance = 0;
  let isRefreshing = false;

  const release = () => {
    start = undefined;
    maxDistance = 0;
    moveWithPage(control, 0);
    onActive(false);
  };
  const cancel = () => {
    if (!isRefreshing && maxDistance > 0) release();
  };
  const refreshPage = async () => {
    if (isRefreshing) return;
    isRefreshing = true;
    onActive(true);
    moveWithPage(control, refreshingOffsetPx);
    await refresh();
    isRefreshing = false;
    release();
  };
  const handleStart = ({ touches, target }: TouchEvent) => {
    cancel();
    start = touches.length === 1 && isAtTop(target as Element) ? touches[0] : undefined;
  };
  const handleMove = (event: TouchEvent) => {
    const [touch] = event.touches;
    if (!start || !touch || isRefreshing) return;
    const distance = touch.clientY - start.clientY;
    if (maxDistance === 0) {
      // The first movement decides: if it goes up or sideways, the browser scrolls as usual.
      const isPull = distance > Math.abs(touch.clientX - start.clientX);
      if (!isPull) {
        start = undefined;
        return;
      }
      onActive(true);
    }
    // If this control is inside another one that can be pulled down, the outer control must not react to the same
    // gesture.
    event.stopPropagation();
    if (event.cancelable) event.preventDefault();
    maxDistance = Math.max(maxDistance, distance);
    if (distance < maxDistance - cancelDistancePx) release();
    else moveWithPage(control, Math.min(distance * resistance, refreshAtPx * 1.5), false);
  };
  const handleEnd = () => {
    if (!start || isRefreshing || maxDistance === 0) return;
    if (maxDistance * resistance >= refreshAtPx) void refreshPage();
    else release();
  };

  const listeners = new AbortController();
  const { signal } = listeners;
  gestureArea.addEventListener('touchstart', handleStart, { passive: true, signal });
  gestureArea.addEventListener('touchmove', handleMove, { passive: false, signal });
  gestureArea.addEventListener('touchend', handleEnd, { signal });
  gestureArea.addEventListener('touchcancel', cancel, { signal });
  return {
    refresh: refreshPage,
    end() {
      listeners.abort();
      moveWithPage(control, 0);
    },
  };
}

/** Moves the content of the control down, and all elements after the control. */
function moveWithPage(control: HTMLElement, distancePx: number, isSmooth = true): void {
  const moved = [...control.children] as HTMLElement[];
  for (let next = control.nextElementSibling; next; next = next.nextElementSibling) moved.push(next as HTMLElement);
  for (const { style } of moved) {
    style.transition = isSmooth ? 'translate 150ms ease-out' : '';
    style.translate = distancePx > 0 ? `0 ${distancePx}px` : '';
  }
  // Pulling the page down opens a gap below the header. A header with `data-stretch` is stretched to fill this gap.
  const header = control.previousElementSibling;
  if (header instanceof HTMLElement && header.dataset.stretch !== undefined) {
    header.style.setProperty('--pulled', String(distancePx));
    header.style.setProperty('--pull-time', isSmooth ? '150ms' : '0s');
  }
}

function isAtTop(from: Element): boolean {
  for (let element: Element | null = from; element; element = element.parentElement) {
    // Elements that handle the finger's movement themselves, such as maps, can't be pulled.
    if (element.scrollTop > 0 || getComputedStyle(element).touchAction === 'none') return false;
  }
  return true;
}
