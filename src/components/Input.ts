import type { InputValues, PageInput } from '../engine/actions/inputValues';
import { type Listener, Listeners } from '../engine/state/listeners';
import { equal } from '../records/values';

/** What is sent, by name. */
export type Sent = ReturnType<PageInput['sent']>;

/**
 * The value of one input: what is given, until the shopper sets something else. The screen shows it and requests read it,
 * from the tap on and not from the next drawing. What is given counts in the same way, each time that it changes.
 */
export class Input<T> implements PageInput {
  private seen: T;
  private value: T;
  private isSet = false;
  private places = 0;
  private readonly listeners = new Listeners();

  constructor(
    private readonly page: InputValues,
    public given: () => T,
    public write: (value: T) => Sent,
  ) {
    this.seen = given();
    this.value = this.seen;
  }

  readonly current = (): T => {
    const now = this.given();
    if (!equal(now, this.seen)) {
      this.seen = now;
      this.value = now;
    }
    return this.value;
  };

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): Sent => this.write(this.current());

  /** The shopper has set it. */
  set(value: T): void {
    this.current();
    this.value = value;
    this.isSet = true;
    this.page.follow(this);
    this.listeners.tell();
  }

  /** The form around it is sent. */
  readonly save = () => this.page.save(this);

  get isShown(): boolean {
    return this.places > 0;
  }

  /** Something on screen shows it. The result ends that. */
  show(): () => void {
    this.places++;
    if (this.isSet) this.page.save(this);
    else this.page.enter(this);
    return () => void this.places--;
  }
}
