import type { ActionItem, TimedAction } from './response';

type Timer = ReturnType<typeof setTimeout>;

/** The actions that answers want run after a time, once each. Every page has its own, and so has the app. */
export class Pollings {
  private readonly timers = new Map<string, Timer[]>();

  constructor(private readonly run: (action: ActionItem) => void) {}

  /** Takes up an answer's list. What earlier answers scheduled for the same actions is dropped. */
  schedule(pollings: readonly TimedAction[]): void {
    for (const polling of pollings) this.drop(nameOf(polling));
    for (const polling of pollings) {
      const time = polling.timeInMilliseconds > 0 ? polling.timeInMilliseconds : 32;
      const timer = setTimeout(() => this.run(polling), time);
      this.timers.set(nameOf(polling), [...(this.timers.get(nameOf(polling)) ?? []), timer]);
    }
  }

  /** The page has closed. */
  stop(): void {
    for (const name of [...this.timers.keys()]) this.drop(name);
  }

  private drop(name: string): void {
    for (const timer of this.timers.get(name) ?? []) clearTimeout(timer);
    this.timers.delete(name);
  }
}

function nameOf({ action, type }: TimedAction): string {
  return `${type} ${action}`;
}
