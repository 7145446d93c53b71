import type { FilledIn } from './filledIn';

/** What a component on screen holds. It has a name when the shopper has made something of it. */
interface Shown {
  readonly kind: string;
  readonly name: string;
  readonly value: unknown;
}

/** What the components of a page, or of a tray over it, keep there while they are off the screen. */
export class Memory {
  private readonly kept = new Map<string, unknown>();
  private readonly shown = new Set<() => Shown>();

  /** `before` is what the shopper had set on the page when the app was gone. */
  constructor(readonly before?: FilledIn) {}

  /** What is kept under the name. The first who asks for it makes it. */
  keep<T>(name: string, make: () => T): T {
    if (!this.kept.has(name)) this.kept.set(name, make());
    return this.kept.get(name) as T;
  }

  /** A component is on screen. The result ends that. */
  show(shown: () => Shown): () => void {
    this.shown.add(shown);
    return () => void this.shown.delete(shown);
  }

  /** All of a kind that the shopper has made something of, on screen and off. */
  touched<T>(kind: string): readonly { readonly name: string; readonly value: T }[] {
    const left = [...this.keep(kind, () => new Map<string, readonly T[]>())];
    const shown = [...this.shown].map((tell) => tell()).filter((one) => one.kind === kind && one.name !== '');
    const gone = left.flatMap(([name, values]) => values.map((value) => ({ name, value })));
    return [...gone, ...(shown as { name: string; value: T }[])];
  }
}
