export type Listener = () => void;

/** Ends all that these end. */
export function combineCleanups(cleanups: readonly ((() => void) | undefined)[]): () => void {
  return () => {
    for (const end of cleanups) end?.();
  };
}

/** Those who want to hear of a change. They may come and go while they are told. */
export class Listeners<T = void> {
  private readonly listeners = new Set<(told: T) => void>();

  get isEmpty(): boolean {
    return this.listeners.size === 0;
  }

  /** The function that comes back ends the listening. */
  add(listener: (told: T) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  notify(value: T): void {
    for (const listener of [...this.listeners]) listener(value);
  }
}
