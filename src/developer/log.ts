import { Listeners } from '../engine/state/listeners';

const longest = 50;

/** The latest of what has happened, oldest first. Nothing secret is in it. */
export class Log<Entry> {
  readonly entries: Entry[] = [];
  readonly changes = new Listeners();

  clear(): void {
    this.entries.length = 0;
    this.changes.tell();
  }

  protected add(entry: Entry): void {
    this.entries.push(entry);
    if (this.entries.length > longest) this.entries.shift();
    this.changes.tell();
  }
}
