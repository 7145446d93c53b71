/** So many things in a row may come of each other. More go round in a circle, and ask the backend once in `loopDelayMs`. */
const maxLength = 10;
/** Nobody sees what changes more often, in milliseconds. */
const loopDelayMs = 1000;

/** How often the shopper has done something. */
let userInputs = 0;

/**
 * How something came about: the shopper did it, or an answer brought what set it off, or one thing led to the next without
 * anybody doing anything. Where that goes on and on, requests go out more slowly, and no more pages open.
 */
export class CauseChain {
  private readonly userInput = userInputs;
  private readonly length: number;
  /** When it may ask the backend. */
  private readonly mayRequestAt: number;

  /** What comes `patience` milliseconds later is no longer the work of its cause. */
  constructor(cause?: CauseChain, patience = 2 * loopDelayMs) {
    const now = performance.now();
    const isNext = cause?.userInput === userInputs && now - cause.mayRequestAt < patience;
    this.length = isNext ? cause.length + 1 : 0;
    this.mayRequestAt = isNext && this.isLoop ? Math.max(now, cause.mayRequestAt + loopDelayMs) : now;
  }

  /** The shopper does something: what comes next does so for them. */
  static readonly startAtUserInput = (): void => {
    userInputs++;
  };

  /** The shopper has done something since the other one. */
  hasUserActedSince(other: CauseChain): boolean {
    return this.userInput > other.userInput;
  }

  get isLoop(): boolean {
    return this.length > maxLength;
  }

  /** So many milliseconds its request has to wait. */
  get delayMs(): number {
    return Math.max(0, this.mayRequestAt - performance.now());
  }
}

let isByItself = false;

/**
 * Runs what a component does without a tap. Nothing that comes of it reads like an answer to what the shopper does, and no
 * order is made of it.
 */
export function runAsAutomatic(run: () => void): void {
  const wasBefore = isByItself;
  isByItself = true;
  try {
    run();
  } finally {
    isByItself = wasBefore;
  }
}

export function isAutomatic(): boolean {
  return isByItself;
}
