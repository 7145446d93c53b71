/** Tells of each new size of these, and of the first. The result ends it. */
export function watchSize(elements: Iterable<Element>, tell: ResizeObserverCallback): () => void {
  const observer = new ResizeObserver(tell);
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
