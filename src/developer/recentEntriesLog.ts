import { Listeners } from '../engine/state/listeners';
import type { Texts } from '../network/dependencies';
import { mask, maskSecrets } from '../records/maskSecrets';

const maxEntries = 50;

/** The latest of what has happened, oldest first. Nothing secret is in it. */
export class RecentEntriesLog<Entry> {
  readonly entries: Entry[] = [];
  readonly changes = new Listeners();

  clear(): void {
    this.entries.length = 0;
    this.changes.notify();
  }

  protected addAndDropOldest(entry: Entry): void {
    this.entries.push(entry);
    if (this.entries.length > maxEntries) this.entries.shift();
    this.changes.notify();
  }
}

/** What is sent, but for hidden text. Several forms may have come together in one text. */
export function maskSecretFields(form: Texts, secretKeys: readonly string[]): Texts {
  const isSecret = (key: string) => secretKeys.includes(key) || (key === 'agregated' && secretKeys.length > 0);
  return maskSecrets(
    Object.fromEntries(Object.entries(form).map(([key, value]) => [key, isSecret(key) ? mask : value])),
  );
}
