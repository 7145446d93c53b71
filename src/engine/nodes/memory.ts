import type { FilledIn, Placed } from './filledIn';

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

  /** `before` is what the shopper had set on the page, and in trays over it, when the app was gone. */
  constructor(
    readonly before?: FilledIn,
    private readonly tray = '',
  ) {}

  /** For the tray of the component with this name. Without a name nothing tells it from others. */
  over(name: string): Memory {
    return name === '' ? new Memory() : new Memory(this.before, this.tray + name);
  }

  /** Those of `parts` that were set here are there again, as if they had just gone from the screen. */
  bringBack<P extends Placed, T>(
    kind: string,
    parts: () => readonly P[] | undefined,
    make: (part: P) => T,
  ): Map<string, readonly T[]> {
    return this.keep(kind, () => {
      const left = new Map<string, readonly T[]>();
      for (const part of parts() ?? []) {
        const { name, tray = '' } = part;
        if (tray === this.tray) left.set(name, [...(left.get(name) ?? []), make(part)]);
      }
      return left;
    });
  }

  /** Nothing has come that could hold anything. */
  get isEmpty(): boolean {
    return this.kept.size === 0;
  }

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
