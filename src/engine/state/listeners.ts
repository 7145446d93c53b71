export type Listener = () => void;

/** Ends all that these end. */
export function combineCleanups(ends: readonly ((() => void) | undefined)[]): () => void {
  return () => {
    for (const end of ends) end?.();
  };
}

/** Those who want to hear of a change. They may come and go while they are told. */
export class Listeners<T = void> {
  private readonly all = new Set<(told: T) => void>();

  get isEmpty(): boolean {
    return this.all.size === 0;
  }

  /** The function that comes back ends the listening. */
  add(listener: (told: T) => void): () => void {
    this.all.add(listener);
    return () => void this.all.delete(listener);
  }

  notify(told: T): void {
    for (const listener of [...this.all]) listener(told);
  }
}
