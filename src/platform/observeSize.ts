/**
 * Calls `onResize` now and whenever one of the elements changes its size. Returns a function that stops the observer.
 */
export function observeSize(elements: Iterable<Element>, onResize: ResizeObserverCallback): () => void {
  const observer = new ResizeObserver(onResize);
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
