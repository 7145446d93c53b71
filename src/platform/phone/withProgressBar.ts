import css from './transfer.module.css';

type Content = ReadableStream<Uint8Array<ArrayBuffer>>;

/**
 * Shows a progress bar at the top of the screen during an upload or download. For a download, `watch` makes the bar
 * follow the received data. For an upload, the bar only shows that something happens, because browsers don't report how
 * much was sent.
 */
export async function withProgressBarOnPage<T>(
  transfer: (watch: (content: Content, size: number | undefined) => Content) => Promise<T>,
): Promise<T> {
  const bar = document.createElement('progress');
  bar.className = css.bar ?? '';
  bar.ariaHidden = 'true';
  // The bar has the button colour of the visible page.
  const page = document.querySelector('[data-state=shown]') ?? document.body;
  bar.style.color = getComputedStyle(page).getPropertyValue('--qx-custom-surface-primary');
  document.body.append(bar);
  const watch = (content: Content, size: number | undefined) => {
    if (!size) return content;
    const counter = createByteCounter((arrivedBytes) => {
      bar.value = Math.min(arrivedBytes / size, 1);
    });
    return content.pipeThrough(counter);
  };
  try {
    return await transfer(watch);
  } finally {
    bar.remove();
  }
}

/** Passes data on unchanged, and reports how many bytes have arrived so far. */
function createByteCounter(onArrival: (arrivedBytes: number) => void) {
  let arrivedBytes = 0;
  return new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(part, sink) {
      arrivedBytes += part.length;
      onArrival(arrivedBytes);
      sink.enqueue(part);
    },
  });
}
