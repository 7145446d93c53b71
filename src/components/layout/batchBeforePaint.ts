/**
 * Returns a function that collects items. `handleBatch` then gets all of them at once, before the browser paints. If
 * elements were measured one by one, the browser would have to calculate the layout again for each of them.
 */
export function batchBeforePaint<T>(handleBatch: (batch: readonly T[]) => void): (item: T) => void {
  const pending = new Set<T>();
  return (item) => {
    if (pending.size === 0) {
      queueMicrotask(() => {
        const batch = [...pending];
        pending.clear();
        handleBatch(batch);
      });
    }
    pending.add(item);
  };
}
