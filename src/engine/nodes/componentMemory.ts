import { groupBy } from '../../records/groupBy';
import type { InputPlace, UserInput } from './userInput';

/**
 * The value of a mounted component, such as the text in an input. `name` is the key under which the value is
 * remembered. An empty `name` means that the value must not be remembered, for example because the shopper hasn't
 * changed it.
 */
interface MountedValue {
  readonly kind: string;
  readonly name: string;
  readonly value: unknown;
}

/**
 * Remembers the values of components on one page or in one tray while these components are unmounted. For example, the
 * inputs in a tray keep their text while the tray is closed.
 */
export class ComponentMemory {
  private readonly valuesByName = new Map<string, unknown>();
  private readonly mounted = new Set<() => MountedValue>();

  /** `restoredInput` is what the shopper had entered on the page and in its trays before the app was closed. */
  constructor(
    readonly restoredInput?: UserInput,
    private readonly tray = '',
  ) {}

  /**
   * Creates the memory for a tray that a component opens. The memory restores what the shopper had entered in the tray
   * before the app was closed. If `componentName` is empty, nothing is restored, because the tray can't be recognised.
   */
  createMemoryForTrayOf(componentName: string): ComponentMemory {
    return componentName === ''
      ? new ComponentMemory()
      : new ComponentMemory(this.restoredInput, this.tray + componentName);
  }

  /**
   * Returns the remembered values of one kind, for example the texts in inputs. The keys of the map are component
   * names. The first call for a kind fills the map with the input saved for this page or tray: `create` converts each
   * saved part into a value.
   */
  getOrRestoreValues<P extends InputPlace, T>(
    kind: string,
    parts: () => readonly P[] | undefined,
    create: (part: P) => T,
  ): Map<string, readonly T[]> {
    return this.getOrCreate(kind, () => {
      const ownParts = (parts() ?? []).filter(({ tray = '' }) => tray === this.tray);
      const partsByComponent = groupBy(ownParts, ({ name }) => name);
      return new Map([...partsByComponent].map(([name, parts]) => [name, parts.map((part) => create(part))]));
    });
  }

  /** Whether no component has stored anything in this memory yet. */
  get isEmpty(): boolean {
    return this.valuesByName.size === 0;
  }

  /** Returns the value that is stored under the name. If there is none, creates and stores a value. */
  getOrCreate<T>(name: string, create: () => T): T {
    if (!this.valuesByName.has(name)) this.valuesByName.set(name, create());
    return this.valuesByName.get(name) as T;
  }

  /**
   * Registers a mounted component. `readValue` returns its current value. Call the returned function when the component
   * is unmounted: the memory then stores the value, unless the value's `name` is empty.
   */
  rememberAfterUnmount(readValue: () => MountedValue): () => void {
    this.mounted.add(readValue);
    return () => {
      this.mounted.delete(readValue);
      const { kind, name, value } = readValue();
      const values = this.getOrCreate(kind, () => new Map<string, readonly unknown[]>());
      if (name !== '') values.set(name, [...(values.get(name) ?? []), value]);
    };
  }

  /** Finds all values of the given kind that the shopper has changed, in mounted and in unmounted components. */
  findTouchedValues<T>(kind: string): readonly { readonly name: string; readonly value: T }[] {
    const valuesByComponent = this.getOrCreate(kind, () => new Map<string, readonly T[]>());
    const unmountedValues = [...valuesByComponent].flatMap(([name, values]) =>
      values.map((value) => ({ name, value })),
    );
    const mountedValues = [...this.mounted]
      .map((readValue) => readValue())
      .filter((mounted) => mounted.kind === kind && mounted.name !== '');
    return [...unmountedValues, ...(mountedValues as { name: string; value: T }[])];
  }
}
