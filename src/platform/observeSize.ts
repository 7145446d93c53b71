/** Tells of each new size of these, and of the first. The result ends it. */
export function observeSize(elements: Iterable<Element>, onResize: ResizeObserverCallback): () => void {
  const observer = new ResizeObserver(onResize);
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
