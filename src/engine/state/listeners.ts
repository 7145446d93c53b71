export type Listener = () => void;

/** Returns a function that calls all given cleanup functions. */
export function combineCleanups(cleanups: readonly ((() => void) | undefined)[]): () => void {
  return () => {
    for (const end of cleanups) end?.();
  };
}

/** A set of listeners. They can be added and removed during a notification. */
export class Listeners<T = void> {
  private readonly listeners = new Set<(value: T) => void>();

  get isEmpty(): boolean {
    return this.listeners.size === 0;
  }

  /** Adds a listener. Returns a function that removes it. */
  add(listener: (value: T) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  notify(value: T): void {
    for (const listener of [...this.listeners]) listener(value);
  }
}
