import { whenInFront } from '../../platform/inFront';
import { Chain } from '../state/chain';
import type { ActionItem, TimedAction } from './response';

interface Waiting {
  readonly name: string;
  end(): void;
}

/** What runs at once does so after so many milliseconds. */
const atOnce = 32;
/** Answers that ask on and on for the next one so soon get it less often. */
const hurry = 250;

/**
 * The actions that a page's answers want run after a time, once each. While another app is in front of this one they wait,
 * however often that time has passed.
 */
export class Pollings {
  private waiting: readonly Waiting[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get areWaiting(): boolean {
    return this.waiting.length > 0;
  }

  /** Takes up the list of an answer. What earlier ones scheduled for the same actions is dropped. */
  schedule(pollings: readonly TimedAction[], answered?: Chain): void {
    const names = pollings.map(nameOf);
    this.drop(({ name }) => names.includes(name));
    for (const polling of pollings) {
      const isHurried = polling.timeInMilliseconds < hurry;
      const time = Math.max(polling.timeInMilliseconds, atOnce, isHurried ? new Chain(answered).wait : 0);
      const run = () => {
        this.drop((other) => other === waiting);
        this.run(polling);
      };
      const timer = setTimeout(() => {
        waiting.end = whenInFront(run);
      }, time);
      const waiting = { name: nameOf(polling), end: () => clearTimeout(timer) };
      this.waiting = [...this.waiting, waiting];
    }
  }

  /** The page has closed. */
  stop(): void {
    this.drop(() => true);
  }

  private drop(isDropped: (waiting: Waiting) => boolean): void {
    for (const waiting of this.waiting.filter(isDropped)) waiting.end();
    this.waiting = this.waiting.filter((waiting) => !isDropped(waiting));
  }
}

function nameOf({ action, type }: TimedAction): string {
  return `${type} ${action}`;
}
