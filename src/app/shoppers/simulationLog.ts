/** A record of what the shopper, the app and the shop do, for finding the cause of a fault. */
export class SimulationLog {
  readonly lines: string[] = [];
  readonly faults: string[] = [];
  private readonly start = Date.now();

  add(event: string): void {
    this.lines.push(`${((Date.now() - this.start) / 1000).toFixed(2).padStart(7)} ${event}`);
  }

  addFault(description: string): void {
    this.add(`!!! ${description}`);
    this.faults.push(description);
  }

  addFaults(descriptions: readonly string[]): void {
    for (const description of descriptions) this.addFault(description);
  }
}
