import css from './transfer.module.css';

type Content = ReadableStream<Uint8Array<ArrayBuffer>>;

/**
 * Shows a line at the upper edge of the screen as long as something is sent or fetched. Of a content that it watches the
 * line tells how much has arrived. How much has left, the browser doesn't tell.
 */
export async function showProgressOf<T>(
  transfer: (watch: (content: Content, size: number | undefined) => Content) => Promise<T>,
): Promise<T> {
  const bar = document.createElement('progress');
  bar.className = css.bar ?? '';
  bar.ariaHidden = 'true';
  // It stands over all pages, in the colour that the one on screen gives its buttons.
  const page = document.querySelector('[data-state=shown]') ?? document.body;
  bar.style.color = getComputedStyle(page).getPropertyValue('--qx-custom-surface-primary');
  document.body.append(bar);
  const watch = (content: Content, size: number | undefined) => {
    let arrived = 0;
    const counter = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform(part, sink) {
        arrived += part.length;
        if (size) bar.value = Math.min(arrived / size, 1);
        sink.enqueue(part);
      },
    });
    return content.pipeThrough(counter);
  };
  try {
    return await transfer(watch);
  } finally {
    bar.remove();
  }
}
