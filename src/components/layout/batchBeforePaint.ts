/**
 * Returns a function that collects items. `handleBatch` then gets all of them at once, before the browser paints. If
 * elements were measured one by one, the browser would have to calculate the layout again for each of them.
 */
export function batchBeforePaint<T>(handleBatch: (all: readonly T[]) => void): (one: T) => void {
  const waiting = new Set<T>();
  return (one) => {
    if (waiting.size === 0) {
      queueMicrotask(() => {
        const all = [...waiting];
        waiting.clear();
        handleBatch(all);
      });
    }
    waiting.add(one);
  };
}
