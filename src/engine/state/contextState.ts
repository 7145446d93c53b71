import type { FilledEntry } from '../nodes/filledIn';
import type { NodeContext } from '../nodes/node';
import { type Listener, Listeners } from './listeners';
import { hasHadValue, type OptimisticValue, rebase, rollBackRefused, withNewValue } from './optimisticValue';
import { Edit, type Source, Timeline, type ValueHolder } from './timeline';
import { tokenFamily } from './tokens';

/** The paths of what has changed, with the values from before. */
type Changed = ReadonlyMap<string, unknown>;

/** Entries, and those who see them. */
interface Shared {
  readonly entries: Map<string, OptimisticValue>;
  /** What has changed any of them last. */
  latestSource?: Source | undefined;
  /** What was written in silence; its listeners hear of it with the next change. */
  readonly unnoticed: Map<string, unknown>;
  readonly seenBy: Set<ContextState>;
}

/**
 * The values that a page's nodes with the same context id share. A path is just the name of an entry.
 * A change costs what the listeners of its own path cost, however many nodes follow the state.
 */
export class ContextState implements ValueHolder {
  private shared: Shared;
  /** The contexts whose start values are in here, and the latest of these values. */
  private readonly started = new WeakSet<NodeContext>();
  private readonly declared = new Map<string, unknown>();
  /** Entries of which the backend has said something without knowing what the shopper had set. */
  private readonly rebased = new Set<string>();
  /** A page of another day has brought the values. */
  private isOld = false;
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners<Changed>();

  /**
   * `madeFrom` is the context of the node that brought the state into being. `inheritedFrom` is what another page has under the
   * same id: this page sees and changes that, until it declares values of its own.
   */
  constructor(
    private readonly madeFrom: NodeContext,
    private inheritedFrom?: ContextState,
    private readonly timeline = new Timeline(),
  ) {
    this.shared = inheritedFrom?.shared ?? { entries: new Map(), unnoticed: new Map(), seenBy: new Set() };
  }

  get id(): NodeContext['id'] {
    return this.madeFrom.id;
  }

  /** It shares nothing with other pages. */
  get isOwn(): boolean {
    return this.inheritedFrom === undefined;
  }

  get isGlobal(): boolean {
    return this.madeFrom.keepState;
  }

  /**
   * A node brings its start values. They count where nothing newer has changed the state. The result is for a node that
   * goes or gets another context.
   */
  applyStartValues(context: NodeContext): () => void {
    const isLate = this.isGlobal && !this.isOld && context !== this.madeFrom;
    if (!isLate && !this.started.has(context)) {
      this.isOld = false;
      this.started.add(context);
      const source = this.timeline.sourceOf(context);
      const values = startValues(context);
      const taken = values.filter(([path, value]) => {
        // What other pages have made of theirs is none of its business.
        const last = this.inheritedFrom ? undefined : this.sourceOf(path);
        // What the shop has taken from them is no news to them.
        const isNew = !this.declared.has(path) || !hasHadValue(this.seen(path), value);
        const holds = this.timeline.mayOverwrite(context, last, isNew);
        if (!holds && source) this.rebase(path, value, source);
        return holds;
      });
      if (this.inheritedFrom && taken.length > 0) this.detach();
      for (const [path, value] of values) this.declared.set(path, value);
      this.setAll(taken, source);
    }
    return () => void this.started.delete(context);
  }

  /** What the shopper has made of it. */
  get filledIn(): readonly FilledEntry[] {
    const { id } = this;
    return [...this.shared.entries].flatMap(([path, { value, source }]) =>
      source instanceof Edit ? [{ id, path, value, seen: this.seen(path), edit: source.userEdit }] : [],
    );
  }

  /** What documents have said of the entry, over what the shopper had set before. */
  private seen(path: string): OptimisticValue {
    return { value: this.declared.get(path), rollBackTo: this.shared.entries.get(path)?.rollBackTo };
  }

  /** The shopper had set this before any node was there. */
  restoreAll(entries: readonly FilledEntry[]): void {
    if (this.inheritedFrom) this.detach();
    for (const { path, value, seen, edit } of entries) {
      this.declared.set(path, seen.value);
      this.shared.entries.set(path, seen);
      this.set(path, value, edit);
    }
  }

  /** The same for an entry of a state that had gone, unless documents say something else of it by now. */
  restore({ path, value, seen, edit }: FilledEntry): void {
    const isSame = this.has(path) && hasHadValue(seen, this.declared.get(path));
    if (isSame && !(this.sourceOf(path) instanceof Edit)) this.set(path, value, edit);
  }

  /** The next node that brings start values knows better, also in a global state. */
  markOutdated(): void {
    this.isOld = true;
  }

  /** What nodes declare from now on is new again. */
  forgetStart(): void {
    this.declared.clear();
  }

  has(path: string): boolean {
    return this.shared.entries.has(path);
  }

  /** undefined: there is no such entry; null: it holds nothing. */
  get(path: string): unknown {
    return this.shared.entries.get(path)?.value;
  }

  /** The entries as they are now; later changes don't reach the copy. */
  values(): ReadonlyMap<string, unknown> {
    return new Map([...this.shared.entries].map(([path, { value }]) => [path, value]));
  }

  /** None: nobody has changed the entry since it was declared. */
  sourceOf(path: string): Source | undefined {
    return this.shared.entries.get(path)?.source;
  }

  /** What has changed any entry last; none when a node has just declared it. */
  get latestSource(): Source | undefined {
    return this.shared.latestSource;
  }

  rollBack(edit: Edit): void {
    const refused = [...this.shared.entries].filter(([, entry]) => entry.source === edit);
    this.putAll(refused.map(([path, entry]) => [path, rollBackRefused(entry)]));
  }

  /** What the shopper has done that can be seen in it. */
  get edits(): readonly Edit[] {
    return [...this.shared.entries.values()].flatMap(({ source }) => (source instanceof Edit ? source : []));
  }

  set(path: string, value: unknown, by: Source = new Edit()): void {
    this.setAll([[path, value]], by);
  }

  /** Several entries at once. Those who listen to the whole state are told once. Without `source` they count as unchanged. */
  setAll(values: Iterable<readonly [path: string, value: unknown]>, by?: Source): void {
    const { entries } = this.shared;
    if (by instanceof Edit) by.holders.add(this);
    this.putAll([...values].map(([path, value]) => [path, withNewValue(entries.get(path), value ?? null, by)]));
  }

  /** The backend says so, and doesn't know yet what the shopper has made of it. */
  rebase(path: string, value: unknown, by: Source): void {
    const { entries } = this.shared;
    const last = entries.get(path);
    if (!last) return;
    entries.set(path, rebase(last, value, by));
    this.rebased.add(path);
    // Observers have calculated the entry. They do so again, as the new document may bring them another price.
    if (last.source instanceof Edit && last.source.cascadeDepth > 0) this.notify(new Map([[path, value]]));
  }

  /** Beside what the backend has said anew stands something that was calculated before, and the backend had nothing to say to that. */
  get isInconsistent(): boolean {
    for (const path of this.rebased) if (!(this.sourceOf(path) instanceof Edit)) this.rebased.delete(path);
    const edits = [...this.rebased].map((path) => this.sourceOf(path) as Edit);
    return edits.some(({ hasOwnCall, isPending }) => hasOwnCall && !isPending);
  }

  /** Keeps what is being typed: conditions see it, but nobody is told. */
  setSilently(path: string, value: unknown, source = new Edit()): void {
    const { entries, unnoticed } = this.shared;
    if (!unnoticed.has(path)) unnoticed.set(path, this.get(path));
    entries.set(path, { value, source });
  }

  private putAll(values: readonly (readonly [path: string, entry: OptimisticValue])[]): void {
    const { entries, unnoticed, seenBy } = this.shared;
    const changed = new Map<string, unknown>();
    for (const [path, entry] of values) {
      const last = entries.get(path);
      entries.set(path, entry);
      if (last && Object.is(last.value, entry.value)) continue;
      changed.set(path, last?.value);
      this.shared.latestSource = entry.source;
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
      if (listeners.isEmpty && this.listeners.get(path) === listeners) this.listeners.delete(path);
    });
  }

  subscribeAll(listener: (changed: Changed) => void): () => void {
    return this.listen(this.listenersToAll, listener);
  }

  private listen<T>(listeners: Listeners<T>, listener: (told: T) => void, end?: () => void): () => void {
    this.shared.seenBy.add(this);
    const stop = listeners.add(listener);
    return () => {
      stop();
      end?.();
      if (this.listeners.size === 0 && this.listenersToAll.isEmpty) this.shared.seenBy.delete(this);
    };
  }

  private notify(changed: Changed): void {
    for (const path of changed.keys()) this.listeners.get(path)?.notify();
    this.listenersToAll.notify(changed);
  }

  private detach(): void {
    const { entries, unnoticed, seenBy } = this.shared;
    seenBy.delete(this);
    // What other pages have made of theirs holds until this one says something.
    const own = new Map([...entries].map(([path, { value }]) => [path, { value }]));
    this.shared = { entries: own, unnoticed: new Map(unnoticed), seenBy: new Set([this]) };
    this.inheritedFrom = undefined;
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
