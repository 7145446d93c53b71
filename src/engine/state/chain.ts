/** So many things in a row may come of each other. More go round in a circle, and ask the backend once in `pause`. */
const most = 10;
/** Nobody sees what changes more often, in milliseconds. */
const pause = 1000;

/** How often the shopper has done something. */
let doings = 0;

/**
 * How something came about: the shopper did it, or an answer brought what set it off, or one thing led to the next without
 * anybody doing anything. Where that goes on and on, requests go out more slowly, and no more pages open.
 */
export class Chain {
  private readonly doing = doings;
  private readonly length: number;
  /** When it may ask the backend. */
  private readonly time: number;

  /** What comes `patience` milliseconds later is no longer the work of its cause. */
  constructor(cause?: Chain, patience = 2 * pause) {
    const now = performance.now();
    const isNext = cause?.doing === doings && now - cause.time < patience;
    this.length = isNext ? cause.length + 1 : 0;
    this.time = isNext && this.isCircle ? Math.max(now, cause.time + pause) : now;
  }

  /** The shopper does something: what comes next does so for them. */
  static readonly begin = (): void => {
    doings++;
  };

  /** The shopper has done something since the other one. */
  isAfter(other: Chain): boolean {
    return this.doing > other.doing;
  }

  get isCircle(): boolean {
    return this.length > most;
  }

  /** So many milliseconds its request has to wait. */
  get wait(): number {
    return Math.max(0, this.time - performance.now());
  }
}

let isByItself = false;

/**
 * Runs what a component does without a tap. Nothing that comes of it reads like an answer to what the shopper does, and no
 * order is made of it.
 */
export function byItself(run: () => void): void {
  const wasBefore = isByItself;
  isByItself = true;
  try {
    run();
  } finally {
    isByItself = wasBefore;
  }
}

export function happensByItself(): boolean {
  return isByItself;
}
