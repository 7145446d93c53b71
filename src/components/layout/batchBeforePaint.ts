/**
 * Gathers those that have to be measured, and measures them together before the browser paints, so that it lays out the
 * page only once more for all of them.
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
