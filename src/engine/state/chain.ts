/** So many things in a row may ask the backend at once that only the one before has set off, and then one in `pause`. */
const mostInHurry = 10;
/** Nobody sees what changes more often, in milliseconds. */
const pause = 1000;

/** How often the shopper has done something. */
let doings = 0;

/**
 * How something on a page came about: the shopper did it, or an answer brought what set it off, or one thing led to the
 * next without anybody doing anything. Where that goes on and on, requests go out more slowly.
 */
export class Chain {
  private readonly doing = doings;
  private readonly length: number;
  /** When it may ask the backend. */
  private readonly time: number;

  constructor(cause?: Chain) {
    const now = Date.now();
    const isNext = cause?.doing === doings && now - cause.time < 2 * pause;
    this.length = isNext ? cause.length + 1 : 0;
    this.time = isNext && this.length > mostInHurry ? Math.max(now, cause.time + pause) : now;
  }

  /** The shopper does something: what comes next does so for them. */
  static readonly begin = (): void => {
    doings++;
  };

  /** So many milliseconds its request has to wait. */
  get wait(): number {
    return Math.max(0, this.time - Date.now());
  }
}
