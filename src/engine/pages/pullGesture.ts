interface Pull {
  /** So many pixels down, letting go starts the refresh. */
  readonly armedAt: number;
  /** The content stays down until the promise ends. */
  refresh(): Promise<void>;
  /** From the first movement until the content is back in its place. */
  onActive(active: boolean): void;
}

/** The content moves half as far as the finger: it should feel held. */
const resistance = 0.5;
/** A finger that turns back by so many pixels has changed its mind. */
const turn = 12;

/** Lets the shopper pull `content` down while it and all that scrolls in it is at its top. The result ends that. */
export function followPull(content: HTMLElement, { armedAt, refresh, onActive }: Pull): () => void {
  let start: Touch | undefined;
  let furthest = 0;
  let refreshing = false;

  const moveTo = (distance: number, smoothly = true) => {
    content.style.transition = smoothly ? 'translate 150ms ease-out' : '';
    content.style.translate = distance > 0 ? `0 ${distance}px` : '';
  };
  const release = () => {
    start = undefined;
    furthest = 0;
    moveTo(0);
    onActive(false);
  };
  const onStart = ({ touches, target }: TouchEvent) => {
    if (!refreshing) start = touches.length === 1 && isAtTop(target as Element, content) ? touches[0] : undefined;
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
    if (event.cancelable) event.preventDefault();
    furthest = Math.max(furthest, down);
    if (down < furthest - turn) release();
    else moveTo(Math.min(down * resistance, armedAt * 1.5), false);
  };
  const onEnd = async () => {
    if (!start || refreshing || furthest === 0) return;
    if (furthest * resistance >= armedAt) {
      refreshing = true;
      moveTo(armedAt);
      await refresh();
      refreshing = false;
    }
    release();
  };

  content.addEventListener('touchstart', onStart, { passive: true });
  content.addEventListener('touchmove', onMove, { passive: false });
  content.addEventListener('touchend', onEnd);
  content.addEventListener('touchcancel', release);
  return () => {
    content.removeEventListener('touchstart', onStart);
    content.removeEventListener('touchmove', onMove);
    content.removeEventListener('touchend', onEnd);
    content.removeEventListener('touchcancel', release);
    moveTo(0);
  };
}

function isAtTop(from: Element, content: Element): boolean {
  const outside = content.parentElement?.parentElement;
  for (let element: Element | null = from; element && element !== outside; element = element.parentElement) {
    if (element.scrollTop > 0) return false;
  }
  return true;
}
