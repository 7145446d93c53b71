import type { InputPlace, UserInput } from './userInput';

/** What a component on screen holds. It has a name when the shopper has made something of it. */
interface MountedValue {
  readonly kind: string;
  readonly name: string;
  readonly value: unknown;
}

/** What the components of a page, or of a tray over it, keep there while they are off the screen. */
export class ComponentMemory {
  private readonly valuesByName = new Map<string, unknown>();
  private readonly mounted = new Set<() => MountedValue>();

  /** `restoredInput` is what the shopper had set on the page, and in trays over it, when the app was gone. */
  constructor(
    readonly restoredInput?: UserInput,
    private readonly tray = '',
  ) {}

  /** For the tray of the component with this name. Without a name nothing tells it from others. */
  forTray(componentName: string): ComponentMemory {
    return componentName === ''
      ? new ComponentMemory()
      : new ComponentMemory(this.restoredInput, this.tray + componentName);
  }

  /** Those of `parts` that were set here are there again, as if they had just gone from the screen. */
  restoreValues<P extends InputPlace, T>(
    kind: string,
    parts: () => readonly P[] | undefined,
    create: (part: P) => T,
  ): Map<string, readonly T[]> {
    return this.getOrCreate(kind, () => {
      const left = new Map<string, readonly T[]>();
      for (const part of parts() ?? []) {
        const { name, tray = '' } = part;
        if (tray === this.tray) left.set(name, [...(left.get(name) ?? []), create(part)]);
      }
      return left;
    });
  }

  /** Nothing has come that could hold anything. */
  get isEmpty(): boolean {
    return this.valuesByName.size === 0;
  }

  /** What is kept under the name. The first who asks for it makes it. */
  getOrCreate<T>(name: string, create: () => T): T {
    if (!this.valuesByName.has(name)) this.valuesByName.set(name, create());
    return this.valuesByName.get(name) as T;
  }

  /** A component is on screen. The result ends that. */
  addMounted(shown: () => MountedValue): () => void {
    this.mounted.add(shown);
    return () => void this.mounted.delete(shown);
  }

  /** All of a kind that the shopper has made something of, on screen and off. */
  findTouchedValues<T>(kind: string): readonly { readonly name: string; readonly value: T }[] {
    const left = [...this.getOrCreate(kind, () => new Map<string, readonly T[]>())];
    const shown = [...this.mounted].map((tell) => tell()).filter((one) => one.kind === kind && one.name !== '');
    const gone = left.flatMap(([name, values]) => values.map((value) => ({ name, value })));
    return [...gone, ...(shown as { name: string; value: T }[])];
  }
}
