type Actor = 'shopper' | 'app' | 'shop' | 'network';

/** A record of what the shopper, the app and the shop do, for finding the cause of a fault. */
export class SimulationLog {
  readonly lines: string[] = [];
  readonly faults: string[] = [];
  private readonly start = Date.now();

  /** Adds a line such as " 3.25 shopper opens the tray". The number is the time in seconds. */
  add(actor: Actor, event: string): void {
    this.addLine(`${actor.padEnd(7)} ${event}`);
  }

  addFault(description: string): void {
    this.addLine(`FAULT   ${description}`);
    this.faults.push(description);
  }

  addFaults(descriptions: readonly string[]): void {
    for (const description of descriptions) this.addFault(description);
  }

  private addLine(text: string): void {
    const seconds = (Date.now() - this.start) / 1000;
    this.lines.push(`${seconds.toFixed(2).padStart(7)} ${text}`);
  }
}
