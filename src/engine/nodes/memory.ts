interface Shelf {
  has(name: unknown): boolean;
  get(name: unknown): unknown;
  set(name: unknown, value: unknown): unknown;
}

/**
 * What the components of a page, or of a tray over it, keep there while they are off the screen: under names of their own,
 * or under the part of a document that they come from.
 */
export class Memory {
  private readonly named = new Map<string, unknown>();
  private readonly nameless = new WeakMap<object, unknown>();

  /** What is kept under the name. The first who asks for it makes it. */
  keep<T>(name: string | object, make: () => T): T {
    const kept: Shelf = typeof name === 'string' ? this.named : this.nameless;
    if (!kept.has(name)) kept.set(name, make());
    return kept.get(name) as T;
  }
}
