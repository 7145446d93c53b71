/**
 * Returns a function that collects items, such as elements to measure. `handleBatch` gets all collected items at once,
 * before the browser paints. If elements were measured one by one, the browser would calculate the layout again for
 * each.
 */
export function batchUniqueItemsInMicrotask<T>(handleBatch: (batch: readonly T[]) => void): (item: T) => void {
  const pending = new Set<T>();
  return (item) => {
    if (pending.size === 0) {
      // A microtask still runs before the browser paints, even if the items come from an animation frame.
      queueMicrotask(() => {
        const batch = [...pending];
        pending.clear();
        handleBatch(batch);
      });
    }
    pending.add(item);
  };
}
