/** Nobody sees what changes more often. What is asked for on and on, because of each answer, is asked for once in `pause`. */
const mostInHurry = 10;
const pause = 1000;

/** Slows down what would send by itself without end. */
export class Pace {
  private hurried = 0;
  private last = 0;

  /** So many milliseconds the next time has to wait. */
  get wait(): number {
    return this.hurried < mostInHurry ? 0 : pause;
  }

  note(): void {
    const now = Date.now();
    this.hurried = now - this.last < 2 * pause ? this.hurried + 1 : 1;
    this.last = now;
  }

  /** Does it at once, or after the wait. The result calls that off. */
  run(next: () => void): () => void {
    const go = () => {
      this.note();
      next();
    };
    if (this.wait === 0) {
      go();
      return () => {};
    }
    const timer = setTimeout(go, this.wait);
    return () => clearTimeout(timer);
  }
}
