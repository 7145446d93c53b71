export type Listener = () => void;

/** Ends all that these end. */
export function endOfAll(ends: readonly ((() => void) | undefined)[]): () => void {
  return () => {
    for (const end of ends) end?.();
  };
}

/** Those who want to hear of a change. They may come and go while they are told. */
export class Listeners {
  private readonly all = new Set<Listener>();

  get areNone(): boolean {
    return this.all.size === 0;
  }

  /** The function that comes back ends the listening. */
  add(listener: Listener): () => void {
    this.all.add(listener);
    return () => void this.all.delete(listener);
  }

  notify(): void {
    for (const listener of [...this.all]) listener();
  }
}
