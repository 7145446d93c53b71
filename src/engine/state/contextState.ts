import type { FilledEntry } from '../nodes/filledIn';
import type { NodeContext } from '../nodes/node';
import { type Held, hasHeld, heldAfter, heldBelow, withoutRefused } from './held';
import { type Listener, Listeners } from './listeners';
import { Deed, type Moment, type Setting, Timeline } from './timeline';
import { tokenFamily } from './tokens';

/** The paths of what has changed, with the values from before. */
type Changed = ReadonlyMap<string, unknown>;

/** Entries, and those who see them. */
interface Shared {
  readonly entries: Map<string, Held>;
  /** What has changed any of them last. */
  latestBy?: Moment | undefined;
  /** What was written in silence; its listeners hear of it with the next change. */
  readonly unnoticed: Map<string, unknown>;
  readonly seenBy: Set<ContextState>;
}

/**
 * The values that a page's nodes with the same context id share. A path is just the name of an entry.
 * A change costs what the listeners of its own path cost, however many nodes follow the state.
 */
export class ContextState implements Setting {
  private held: Shared;
  /** The contexts whose start values are in here, and the latest of these values. */
  private readonly started = new WeakSet<NodeContext>();
  private readonly declared = new Map<string, unknown>();
  /** Entries of which the backend has said something without knowing what the shopper had set. */
  private readonly overtaken = new Set<string>();
  /** A page of another day has brought the values. */
  private isOld = false;
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners<Changed>();

  /**
   * `madeFrom` is the context of the node that brought the state into being. `below` is what another page has under the
   * same id: this page sees and changes that, until it declares values of its own.
   */
  constructor(
    private readonly madeFrom: NodeContext,
    private below?: ContextState,
    private readonly timeline = new Timeline(),
  ) {
    this.held = below?.held ?? { entries: new Map(), unnoticed: new Map(), seenBy: new Set() };
  }

  get id(): NodeContext['id'] {
    return this.madeFrom.id;
  }

  /** It shares nothing with other pages. */
  get isOwn(): boolean {
    return this.below === undefined;
  }

  get isGlobal(): boolean {
    return this.madeFrom.keepState;
  }

  /**
   * A node brings its start values. They count where nothing newer has changed the state. The result is for a node that
   * goes or gets another context.
   */
  start(context: NodeContext): () => void {
    const isLate = this.isGlobal && !this.isOld && context !== this.madeFrom;
    if (!isLate && !this.started.has(context)) {
      this.isOld = false;
      this.started.add(context);
      const source = this.timeline.sourceOf(context);
      const values = startValues(context);
      const taken = values.filter(([path, value]) => {
        // What other pages have made of theirs is none of its business.
        const last = this.below ? undefined : this.changedBy(path);
        // What the shop has taken from them is no news to them.
        const isNew = !this.declared.has(path) || !hasHeld(this.seen(path), value);
        const holds = this.timeline.holds(context, last, isNew);
        if (!holds && source) this.setBelow(path, value, source);
        return holds;
      });
      if (this.below && taken.length > 0) this.part();
      for (const [path, value] of values) this.declared.set(path, value);
      this.setAll(taken, source);
    }
    return () => void this.started.delete(context);
  }

  /** What the shopper has made of it. */
  get filledIn(): readonly FilledEntry[] {
    const { id } = this;
    return [...this.held.entries].flatMap(([path, { value, by }]) =>
      by instanceof Deed ? [{ id, path, value, seen: this.seen(path), deed: by.root }] : [],
    );
  }

  /** What documents have said of the entry, over what the shopper had set before. */
  private seen(path: string): Held {
    return { value: this.declared.get(path), before: this.held.entries.get(path)?.before };
  }

  /** The shopper had set this before any node was there. */
  fillIn(entries: readonly FilledEntry[]): void {
    if (this.below) this.part();
    for (const { path, value, seen, deed } of entries) {
      this.declared.set(path, seen.value);
      this.held.entries.set(path, seen);
      this.set(path, value, deed);
    }
  }

  /** The same for an entry of a state that had gone, unless documents say something else of it by now. */
  bringBack({ path, value, seen, deed }: FilledEntry): void {
    const isSame = this.has(path) && hasHeld(seen, this.declared.get(path));
    if (isSame && !(this.changedBy(path) instanceof Deed)) this.set(path, value, deed);
  }

  /** The next node that brings start values knows better, also in a global state. */
  outdate(): void {
    this.isOld = true;
  }

  /** What nodes declare from now on is new again. */
  forgetStart(): void {
    this.declared.clear();
  }

  has(path: string): boolean {
    return this.held.entries.has(path);
  }

  /** undefined: there is no such entry; null: it holds nothing. */
  get(path: string): unknown {
    return this.held.entries.get(path)?.value;
  }

  /** The entries as they are now; later changes don't reach the copy. */
  values(): ReadonlyMap<string, unknown> {
    return new Map([...this.held.entries].map(([path, { value }]) => [path, value]));
  }

  /** None: nobody has changed the entry since it was declared. */
  changedBy(path: string): Moment | undefined {
    return this.held.entries.get(path)?.by;
  }

  /** What has changed any entry last; none when a node has just declared it. */
  get latestChange(): Moment | undefined {
    return this.held.latestBy;
  }

  takeBack(deed: Deed): void {
    const refused = [...this.held.entries].filter(([, entry]) => entry.by === deed);
    this.putAll(refused.map(([path, entry]) => [path, withoutRefused(entry)]));
  }

  /** What the shopper has done that can be seen in it. */
  get deeds(): readonly Deed[] {
    return [...this.held.entries.values()].flatMap(({ by }) => (by instanceof Deed ? by : []));
  }

  set(path: string, value: unknown, by: Moment = new Deed()): void {
    this.setAll([[path, value]], by);
  }

  /** Several entries at once. Those who listen to the whole state are told once. Without `by` they count as unchanged. */
  setAll(values: Iterable<readonly [path: string, value: unknown]>, by?: Moment): void {
    const { entries } = this.held;
    if (by instanceof Deed) by.settings.add(this);
    this.putAll([...values].map(([path, value]) => [path, heldAfter(entries.get(path), value ?? null, by)]));
  }

  /** The backend says so, and doesn't know yet what the shopper has made of it. */
  setBelow(path: string, value: unknown, by: Moment): void {
    const { entries } = this.held;
    const last = entries.get(path);
    if (!last) return;
    entries.set(path, heldBelow(last, value, by));
    this.overtaken.add(path);
    // Observers have calculated the entry. They do so again, as the new document may bring them another price.
    if (last.by instanceof Deed && last.by.distance > 0) this.notify(new Map([[path, value]]));
  }

  /** Beside what the backend has said anew stands something that was calculated before, and the backend had nothing to say to that. */
  get isMixed(): boolean {
    for (const path of this.overtaken) if (!(this.changedBy(path) instanceof Deed)) this.overtaken.delete(path);
    const deeds = [...this.overtaken].map((path) => this.changedBy(path) as Deed);
    return deeds.some(({ isHeard, isOpen }) => isHeard && !isOpen);
  }

  /** Keeps what is being typed: conditions see it, but nobody is told. */
  write(path: string, value: unknown, by = new Deed()): void {
    const { entries, unnoticed } = this.held;
    if (!unnoticed.has(path)) unnoticed.set(path, this.get(path));
    entries.set(path, { value, by });
  }

  private putAll(values: readonly (readonly [path: string, entry: Held])[]): void {
    const { entries, unnoticed, seenBy } = this.held;
    const changed = new Map<string, unknown>();
    for (const [path, entry] of values) {
      const last = entries.get(path);
      entries.set(path, entry);
      if (last && Object.is(last.value, entry.value)) continue;
      changed.set(path, last?.value);
      this.held.latestBy = entry.by;
    }
    if (changed.size === 0) return;
    for (const [path, before] of unnoticed) changed.set(path, before);
    unnoticed.clear();
    for (const state of [...seenBy]) state.notify(changed);
  }

  subscribe(path: string, listener: Listener): () => void {
    const listeners = this.listeners.get(path) ?? new Listeners();
    this.listeners.set(path, listeners);
    return this.listen(listeners, listener, () => {
      if (listeners.areNone && this.listeners.get(path) === listeners) this.listeners.delete(path);
    });
  }

  subscribeAll(listener: (changed: Changed) => void): () => void {
    return this.listen(this.listenersToAll, listener);
  }

  private listen<T>(listeners: Listeners<T>, listener: (told: T) => void, end?: () => void): () => void {
    this.held.seenBy.add(this);
    const stop = listeners.add(listener);
    return () => {
      stop();
      end?.();
      if (this.listeners.size === 0 && this.listenersToAll.areNone) this.held.seenBy.delete(this);
    };
  }

  private notify(changed: Changed): void {
    for (const path of changed.keys()) this.listeners.get(path)?.notify();
    this.listenersToAll.notify(changed);
  }

  private part(): void {
    const { entries, unnoticed, seenBy } = this.held;
    seenBy.delete(this);
    // What other pages have made of theirs holds until this one says something.
    const own = new Map([...entries].map(([path, { value }]) => [path, { value }]));
    this.held = { entries: own, unnoticed: new Map(unnoticed), seenBy: new Set([this]) };
    this.below = undefined;
  }
}

function startValues({ contextData }: NodeContext): (readonly [path: string, value: unknown])[] {
  return contextData
    .map(({ path, value }) => [path, startValue(value)] as const)
    .filter(([, value]) => value !== undefined && value !== null);
}

/** Documents write a component's key as "key|:|name". A text that begins like a token but names none is left out. */
function startValue(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const parts = value.split('|:|');
  if (parts[0] === 'key' || parts[0] === 'globalObjectKey') return parts.at(-1);
  return value.startsWith('qx-') && !tokenFamily(value) ? undefined : value;
}
