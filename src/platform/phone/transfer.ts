import css from './transfer.module.css';

/** Shows how much of a content has arrived, in a line at the upper edge of the screen, and hands the content on. */
export function showTransfer(
  content: ReadableStream<Uint8Array<ArrayBuffer>>,
  size: number | undefined,
): ReadableStream<Uint8Array<ArrayBuffer>> {
  const bar = showBar();
  let arrived = 0;
  const counter = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(part, sink) {
      arrived += part.length;
      if (size) bar.value = Math.min(arrived / size, 1);
      sink.enqueue(part);
    },
  });
  const passing = content.pipeTo(counter.writable);
  passing.catch(() => {}).finally(() => bar.remove());
  return counter.readable;
}

/** Shows the same line while something is sent. How much has left, the browser doesn't tell. */
export async function showSending<T>(sending: Promise<T>): Promise<T> {
  const bar = showBar();
  try {
    return await sending;
  } finally {
    bar.remove();
  }
}

function showBar(): HTMLProgressElement {
  const bar = document.createElement('progress');
  bar.className = css.bar ?? '';
  bar.ariaHidden = 'true';
  document.body.append(bar);
  return bar;
}
