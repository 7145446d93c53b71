import { countsOnce } from './callParameters';

/**
 * What the shopper entered on a page and what its actions added. Every request of the page carries it all, until a
 * new document takes the page's place.
 */
export class InputValues {
  private readonly values = new Map<string, string | null>();
  private readonly secrets = new Set<string>();

  constructor(values: Readonly<Record<string, string | null>> = {}) {
    this.add(values);
  }

  get(key: string): string | undefined {
    return this.values.get(key) ?? undefined;
  }

  /** What is meant for a single call doesn't stay. */
  add(values: Readonly<Record<string, string | null>>): void {
    for (const [key, value] of Object.entries(values)) if (!countsOnce(key)) this.values.set(key, value);
  }

  /** Gives a value and removes it, so that it counts for one request only. */
  take(key: string): string | undefined {
    const value = this.get(key);
    this.values.delete(key);
    return value;
  }

  /** The key holds hidden text, now or later: it is sent, but never shown and never stored. */
  markSecret(...keys: readonly string[]): void {
    for (const key of keys) this.secrets.add(key);
  }

  isSecret(key: string): boolean {
    return this.secrets.has(key);
  }

  /** The keys that hold hidden text: its own, and those under which a page has copied it. */
  secretsIn(values: Readonly<Record<string, string>>): string[] {
    const hidden = [...this.secrets].map((key) => this.get(key)).filter(Boolean);
    return Object.keys(values).filter((key) => this.isSecret(key) || hidden.includes(values[key]));
  }

  /** A new document has come. Secrets stay secret: their fields may still be there. */
  clear(): void {
    this.values.clear();
  }

  /** Those that may be shown. */
  toShow(): Record<string, string> {
    return Object.fromEntries(Object.entries(this.toRecord()).filter(([key]) => !this.isSecret(key)));
  }

  /** The entries that have a value. */
  toRecord(): Record<string, string> {
    return Object.fromEntries([...this.values].filter((entry): entry is [string, string] => entry[1] !== null));
  }
}
