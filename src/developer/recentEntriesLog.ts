import { Listeners } from '../engine/state/listeners';
import type { Texts } from '../network/dependencies';
import { mask, maskSecrets } from '../records/maskSecrets';

const maxEntries = 50;

/** A log of the latest entries, oldest first. Entries must not contain secrets. */
export class RecentEntriesLog<Entry> {
  readonly entries: Entry[] = [];
  readonly changes = new Listeners();

  clear(): void {
    this.entries.length = 0;
    this.changes.notify();
  }

  protected add(entry: Entry): void {
    this.entries.push(entry);
    if (this.entries.length > maxEntries) this.entries.shift();
    this.changes.notify();
  }
}

/**
 * Masks the secret fields of a form. The field "agregated" contains several forms in one text, so it is masked as a
 * whole.
 */
export function maskSecretFieldsAndKnownSecrets(form: Texts, secretKeys: readonly string[]): Texts {
  const isSecret = (key: string) => secretKeys.includes(key) || (key === 'agregated' && secretKeys.length > 0);
  return maskSecrets(
    Object.fromEntries(Object.entries(form).map(([key, value]) => [key, isSecret(key) ? mask : value])),
  );
}
