/** What shopper, app and shop do, for whoever looks for a fault. */
export class Diary {
  readonly lines: string[] = [];
  readonly faults: string[] = [];
  private readonly start = Date.now();

  note(what: string): void {
    this.lines.push(`${((Date.now() - this.start) / 1000).toFixed(2).padStart(7)} ${what}`);
  }

  fault(what: string): void {
    this.note(`!!! ${what}`);
    this.faults.push(what);
  }
}
