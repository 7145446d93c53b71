/**
 * How many requests and actions may trigger each other without a tap or key press. A longer chain counts as an endless
 * loop.
 */
const maxChainLength = 10;
/** The delay between requests that keep triggering each other. */
const loopDelayMs = 1000;

/** How often the shopper has tapped or typed. */
let userInputCount = 0;

/**
 * Detects endless loops, such as a response that runs an action whose response runs the same action again. Counts the
 * requests and actions that have triggered each other since the shopper's latest tap. If there are too many, further
 * requests are delayed, and no more pages are opened.
 */
export class CauseChain {
  private readonly userInput = userInputCount;
  private readonly length: number;
  /** The earliest time for the next request, on the clock of `performance.now()`. */
  private readonly mayRequestAt: number;

  /**
   * Adds one step to the chain `cause`. If the shopper has tapped since the last step, or if that step was more than
   * `maxPauseMs` ago, a new chain of length 0 begins instead.
   */
  constructor(cause?: CauseChain, maxPauseMs = 2 * loopDelayMs) {
    const now = performance.now();
    const isContinued = cause?.userInput === userInputCount && now - cause.mayRequestAt < maxPauseMs;
    this.length = isContinued ? cause.length + 1 : 0;
    // If requests keep triggering each other, send each of them at least 1 second after the previous one.
    this.mayRequestAt = isContinued && this.isTooLong ? Math.max(now, cause.mayRequestAt + loopDelayMs) : now;
  }

  /** Called for every tap and key press. The requests and actions that follow belong to a new chain. */
  static readonly startAtUserInput = (): void => {
    userInputCount++;
  };

  /** Whether the shopper has tapped or typed since the chain `earlier` began. */
  hasUserActedSince(earlier: CauseChain): boolean {
    return this.userInput > earlier.userInput;
  }

  get isTooLong(): boolean {
    return this.length > maxChainLength;
  }

  /** How long to delay the next request. 0 unless the chain is so long that it counts as an endless loop. */
  get remainingLoopDelayMs(): number {
    return Math.max(0, this.mayRequestAt - performance.now());
  }
}

let isInAutomaticRun = false;

/**
 * Runs a function that a component calls without a tap, for example to report that a picture has loaded. Actions that
 * this function starts never count as orders.
 */
export function runAsAutomaticAction(run: () => void): void {
  const wasInAutomaticRun = isInAutomaticRun;
  isInAutomaticRun = true;
  try {
    run();
  } finally {
    isInAutomaticRun = wasInAutomaticRun;
  }
}

export function isRunningAutomaticAction(): boolean {
  return isInAutomaticRun;
}
