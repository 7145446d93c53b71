interface PullOptions {
  /** The element in which the gesture can begin. Default: the parent of the control. */
  readonly area?: HTMLElement | null | undefined;
  /** How far the shopper must pull the page down so that releasing it starts a refresh. */
  readonly refreshAtPx: number;
  /** The distance by which the page stays pulled down while it refreshes. */
  readonly refreshingOffsetPx: number;
  /** Refreshes the page. The page stays pulled down until the promise resolves. */
  refresh(): Promise<void>;
  /** Called with true when the gesture begins, and with false when everything is back in place. */
  onActive(active: boolean): void;
}

/** The page moves half as far as the finger, which feels like pulling a spring. */
const resistance = 0.5;
/** The page can be pulled down by at most this multiple of `refreshAtPx`. */
const maxPull = 1.5;
/** If the finger moves back up by this distance, the gesture is cancelled. */
const cancelDistancePx = 12;

/**
 * Lets the shopper pull down `control` and all elements after it, as long as every scroll container under the finger is
 * at its top. In the returned object, `refresh` starts a refresh without a gesture, and `end` removes the event
 * listeners.
 */
export function createPullToRefresh(control: HTMLElement, options: PullOptions) {
  const gesture = new PullGesture(control, options);
  const area = options.area ?? control.parentElement ?? control;
  const listeners = new AbortController();
  const { signal } = listeners;
  area.addEventListener('touchstart', gesture.handleStart, { passive: true, signal });
  area.addEventListener('touchmove', gesture.handleMove, { passive: false, signal });
  area.addEventListener('touchend', gesture.handleEnd, { signal });
  area.addEventListener('touchcancel', gesture.cancel, { signal });
  return {
    refresh: gesture.refreshPage,
    end() {
      listeners.abort();
      moveWithPage(control, 0);
    },
  };
}

/** Makes the page follow the finger, and refreshes the page when the shopper lifts the finger. */
class PullGesture {
  /** Where the finger has touched the screen. Undefined if this touch can't pull the page down. */
  private start: Touch | undefined;
  /** The farthest distance that the finger has moved down since the touch started, in pixels. */
  private maxDistance = 0;
  private isRefreshing = false;

  constructor(
    private readonly control: HTMLElement,
    private readonly options: PullOptions,
  ) {}

  readonly handleStart = ({ touches, target }: TouchEvent): void => {
    this.cancel();
    const canPull = touches.length === 1 && isAtTop(target as Element);
    this.start = canPull ? touches[0] : undefined;
  };

  readonly handleMove = (event: TouchEvent): void => {
    const [touch] = event.touches;
    if (!this.start || !touch || this.isRefreshing) return;
    const isFirstMovement = this.maxDistance === 0;
    // The first movement decides: if it goes up or sideways, the browser scrolls as usual.
    if (isFirstMovement && !isMovementDown(this.start, touch)) {
      this.start = undefined;
      return;
    }
    if (isFirstMovement) this.options.onActive(true);
    // If this control is inside another element that can be pulled down, that element must not react to the same
    // gesture.
    event.stopPropagation();
    if (event.cancelable) event.preventDefault();
    this.followFingerDownOrCancelPull(touch.clientY - this.start.clientY);
  };

  /** Moves the page with the finger. If the finger has moved back up, ends the gesture. */
  private followFingerDownOrCancelPull(distance: number): void {
    this.maxDistance = Math.max(this.maxDistance, distance);
    const hasFingerMovedBack = distance < this.maxDistance - cancelDistancePx;
    if (hasFingerMovedBack) this.reset();
    else moveWithPage(this.control, Math.min(distance * resistance, this.options.refreshAtPx * maxPull), false);
  }

  readonly handleEnd = (): void => {
    if (!this.start || this.isRefreshing || this.maxDistance === 0) return;
    if (this.maxDistance * resistance >= this.options.refreshAtPx) void this.refreshPage();
    else this.reset();
  };

  readonly refreshPage = async (): Promise<void> => {
    if (this.isRefreshing) return;
    this.isRefreshing = true;
    this.options.onActive(true);
    moveWithPage(this.control, this.options.refreshingOffsetPx);
    await this.options.refresh();
    this.isRefreshing = false;
    this.reset();
  };

  /** Moves the pulled-down page back up without refreshing it. A refresh that is already running isn't cancelled. */
  readonly cancel = (): void => {
    if (!this.isRefreshing && this.maxDistance > 0) this.reset();
  };

  private reset(): void {
    this.start = undefined;
    this.maxDistance = 0;
    moveWithPage(this.control, 0);
    this.options.onActive(false);
  }
}

function isMovementDown(start: Touch, touch: Touch): boolean {
  return touch.clientY - start.clientY > Math.abs(touch.clientX - start.clientX);
}

/** Moves the control's content, and all elements after the control, down by `distancePx`. */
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

/** Whether every scroll container around this element is at its top, so that moving the finger down can't scroll. */
function isAtTop(from: Element): boolean {
  for (let element: Element | null = from; element; element = element.parentElement) {
    // Elements that handle the finger's movement themselves, such as maps, can't be pulled.
    if (element.scrollTop > 0 || getComputedStyle(element).touchAction === 'none') return false;
  }
  return true;
}
