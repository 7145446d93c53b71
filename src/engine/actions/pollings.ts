import type { ActionItem, TimedAction } from './response';

interface Waiting {
  readonly name: string;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** The actions that answers want run after a time, once each. Every page has its own, and so has the app. */
export class Pollings {
  private waiting: readonly Waiting[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get areWaiting(): boolean {
    return this.waiting.length > 0;
  }

  /** Takes up an answer's list. What earlier answers scheduled for the same actions is dropped. */
  schedule(pollings: readonly TimedAction[]): void {
    const names = pollings.map(nameOf);
    this.drop(({ name }) => names.includes(name));
    for (const polling of pollings) {
      const time = polling.timeInMilliseconds > 0 ? polling.timeInMilliseconds : 32;
      const timer = setTimeout(() => {
        this.drop((other) => other.timer === timer);
        this.run(polling);
      }, time);
      this.waiting = [...this.waiting, { name: nameOf(polling), timer }];
    }
  }

  /** The page has closed. */
  stop(): void {
    this.drop(() => true);
  }

  private drop(isDropped: (waiting: Waiting) => boolean): void {
    for (const { timer } of this.waiting.filter(isDropped)) clearTimeout(timer);
    this.waiting = this.waiting.filter((waiting) => !isDropped(waiting));
  }
}

function nameOf({ action, type }: TimedAction): string {
  return `${type} ${action}`;
}
