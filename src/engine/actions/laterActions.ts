import { runWhenVisible } from '../../platform/runWhenVisible';
import { deepEqual } from '../../records/values';
import { CauseChain } from '../state/causeChain';
import type { ActionItem, ActionResult, TimedAction } from './response';

const moments = [
  'onAppPaused',
  'onAppResumed',
  'onPagePaused',
  'onPageResumed',
  'onPageClosed',
  'onPagePopped',
] as const;
/** The page or the app goes away, or comes back. */
export type Occasion = (typeof moments)[number];

interface Waiting {
  readonly polling: TimedAction;
  end(): void;
}

/** What runs at once does so after so many milliseconds. */
const atOnce = 32;
/** Answers that ask on and on for the next one so soon get it less often. */
const hurry = 250;

/**
 * What a page's answers want run later: at certain moments, or after a time, once each. While another app is in front of this
 * one those wait, however often that time has passed.
 */
export class LaterActions {
  private readonly atMoments = new Map<Occasion, ActionItem[]>(moments.map((moment) => [moment, []]));
  private waiting: readonly Waiting[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get areWaiting(): boolean {
    return this.waiting.length > 0;
  }

  /** Takes up what is for certain moments. An action that is there already is not added again. */
  add(result: Pick<ActionResult, Occasion>): void {
    for (const [moment, known] of this.atMoments) {
      for (const item of result[moment]) {
        if (!known.some((other) => deepEqual(other, item))) known.push(item);
      }
    }
  }

  at(moment: Occasion): readonly ActionItem[] {
    return this.atMoments.get(moment) ?? [];
  }

  /** Takes up the list of an answer. It replaces what earlier answers have scheduled for the same requests. */
  schedule(pollings: readonly TimedAction[], answered?: CauseChain): void {
    this.drop((waiting) => pollings.some((polling) => isSameAction(waiting.polling, polling)));
    for (const polling of pollings) {
      const isHurried = polling.timeInMilliseconds < hurry;
      const time = Math.max(polling.timeInMilliseconds, atOnce, isHurried ? new CauseChain(answered).delayMs : 0);
      const run = () => {
        this.drop((other) => other === waiting);
        this.run(polling);
      };
      const timer = setTimeout(() => {
        waiting.end = runWhenVisible(run);
      }, time);
      const waiting = { polling, end: () => clearTimeout(timer) };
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

/** Whether both send the same request, at whatever time. */
function isSameAction(one: ActionItem, other: ActionItem): boolean {
  return one.type === other.type && one.action === other.action && deepEqual(one.parameters, other.parameters);
}
