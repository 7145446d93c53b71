/** What the components of a page, or of a tray over it, keep there while they are off the screen. */
export class Memory {
  private readonly kept = new Map<string, unknown>();

  /** What is kept under the name. The first who asks for it makes it. */
  keep<T>(name: string, make: () => T): T {
    if (!this.kept.has(name)) this.kept.set(name, make());
    return this.kept.get(name) as T;
  }
}
