/** So many things in a row may come of each other. More go round in a circle, and ask the backend once in `loopDelayMs`. */
const maxChainLength = 10;
/** Nobody sees what changes more often, in milliseconds. */
const loopDelayMs = 1000;

/** How often the shopper has done something. */
let userInputCount = 0;

/**
 * How something came about: the shopper did it, or an answer brought what set it off, or one thing led to the next without
 * anybody doing anything. Where that goes on and on, requests go out more slowly, and no more pages open.
 */
export class CauseChain {
  private readonly userInput = userInputCount;
  private readonly length: number;
  /** When it may ask the backend. */
  private readonly mayRequestAt: number;

  /** What comes `maxPauseMs` milliseconds later is no longer the work of its cause. */
  constructor(cause?: CauseChain, maxPauseMs = 2 * loopDelayMs) {
    const now = performance.now();
    const isNext = cause?.userInput === userInputCount && now - cause.mayRequestAt < maxPauseMs;
    this.length = isNext ? cause.length + 1 : 0;
    this.mayRequestAt = isNext && this.isLoop ? Math.max(now, cause.mayRequestAt + loopDelayMs) : now;
  }

  /** The shopper does something: what comes next does so for them. */
  static readonly startAtUserInput = (): void => {
    userInputCount++;
  };

  /** The shopper has done something since the other one. */
  hasUserActedSince(earlier: CauseChain): boolean {
    return this.userInput > earlier.userInput;
  }

  get isLoop(): boolean {
    return this.length > maxChainLength;
  }

  /** So many milliseconds its request has to wait. */
  get requestDelayMs(): number {
    return Math.max(0, this.mayRequestAt - performance.now());
  }
}

let isInAutomaticRun = false;

/**
 * Runs what a component does without a tap. Nothing that comes of it reads like an answer to what the shopper does, and no
 * order is made of it.
 */
export function runAsAutomaticAction(run: () => void): void {
  const wasBefore = isInAutomaticRun;
  isInAutomaticRun = true;
  try {
    run();
  } finally {
    isInAutomaticRun = wasBefore;
  }
}

export function isRunningAutomaticAction(): boolean {
  return isInAutomaticRun;
}
