import type { NodeContext } from '../nodes/node';
import type { EntrySetByUser } from '../nodes/userInput';
import { findDesignTokenFamily } from './findDesignTokenFamily';
import { type Listener, Listeners } from './listeners';
import {
  hasOrHadValue,
  type OptimisticValue,
  rollBackIfFailed,
  withNewRollBackValue,
  withNewValue,
} from './optimisticValue';
import { Edit, type Source, Timeline, type ValueHolder } from './timeline';

/** The paths of what has changed, with the values from before. */
type ChangedEntries = ReadonlyMap<string, unknown>;

/** Entries, and those who see them. */
interface SharedEntries {
  readonly entries: Map<string, OptimisticValue>;
  /** What has changed any of them last. */
  sourceOfLatestChange?: Source | undefined;
  /** What was written in silence; its listeners hear of it with the next change. */
  readonly silentChanges: Map<string, unknown>;
  readonly sharedBy: Set<ContextState>;
}

/**
 * The values that a page's nodes with the same context id share. A path is just the name of an entry.
 * A change costs what the listeners of its own path cost, however many nodes follow the state.
 */
export class ContextState implements ValueHolder {
  private shared: SharedEntries;
  /** The contexts whose start values are in here, and the latest of these values. */
  private readonly appliedContexts = new WeakSet<NodeContext>();
  private readonly declaredValues = new Map<string, unknown>();
  /** Entries of which the backend has said something without knowing what the shopper had set. */
  private readonly entriesWithNewRollBackValue = new Set<string>();
  /** A page of another day has brought the values. */
  private acceptsNextStartValues = false;
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners<ChangedEntries>();

  /**
   * `firstContext` is the context of the node that brought the state into being. `inheritedFrom` is what another page has under the
   * same id: this page sees and changes that, until it declares values of its own.
   */
  constructor(
    private readonly firstContext: NodeContext,
    private inheritedFrom?: ContextState,
    private readonly timeline = new Timeline(),
  ) {
    this.shared = inheritedFrom?.shared ?? { entries: new Map(), silentChanges: new Map(), sharedBy: new Set() };
  }

  get id(): NodeContext['id'] {
    return this.firstContext.id;
  }

  /** It shares nothing with other pages. */
  get hasOwnValues(): boolean {
    return this.inheritedFrom === undefined;
  }

  get isGlobal(): boolean {
    return this.firstContext.keepState;
  }

  /**
   * A node brings its start values. They count where nothing newer has changed the state. The result is for a node that
   * goes or gets another context.
   */
  applyStartValuesUnlessChanged(context: NodeContext): () => void {
    const isLate = this.isGlobal && !this.acceptsNextStartValues && context !== this.firstContext;
    if (!isLate && !this.appliedContexts.has(context)) {
      this.acceptsNextStartValues = false;
      this.appliedContexts.add(context);
      const source = this.timeline.sourceOrDrawnSource(context);
      const values = readStartValues(context);
      const taken = values.filter(([path, value]) => {
        // What other pages have made of theirs is none of its business.
        const last = this.inheritedFrom ? undefined : this.sourceOfEntry(path);
        // What the shop has taken from them is no news to them.
        const isNew = !this.declaredValues.has(path) || !hasOrHadValue(this.declaredEntry(path), value);
        const holds = this.timeline.mayDocumentOverwrite(context, last, isNew);
        if (!holds && source) this.setRollBackValue(path, value, source);
        return holds;
      });
      if (this.inheritedFrom && taken.length > 0) this.detachFromOtherPage();
      for (const [path, value] of values) this.declaredValues.set(path, value);
      this.setAll(taken, source);
    }
    return () => void this.appliedContexts.delete(context);
  }

  /** What the shopper has made of it. */
  get entriesSetByUser(): readonly EntrySetByUser[] {
    const { id } = this;
    return [...this.shared.entries].flatMap(([path, { value, source }]) =>
      source instanceof Edit ? [{ id, path, value, seen: this.declaredEntry(path), edit: source.rootEdit }] : [],
    );
  }

  /** What documents have said of the entry, over what the shopper had set before. */
  private declaredEntry(path: string): OptimisticValue {
    return { value: this.declaredValues.get(path), rollBackTo: this.shared.entries.get(path)?.rollBackTo };
  }

  /** The shopper had set this before any node was there. */
  restoreIntoNewState(entries: readonly EntrySetByUser[]): void {
    if (this.inheritedFrom) this.detachFromOtherPage();
    for (const { path, value, seen, edit } of entries) {
      this.declaredValues.set(path, seen.value);
      this.shared.entries.set(path, seen);
      this.set(path, value, edit);
    }
  }

  /** The same for an entry of a state that had gone, unless documents say something else of it by now. */
  restoreUnlessChanged({ path, value, seen, edit }: EntrySetByUser): void {
    const isSame = this.has(path) && hasOrHadValue(seen, this.declaredValues.get(path));
    if (isSame && !(this.sourceOfEntry(path) instanceof Edit)) this.set(path, value, edit);
  }

  /** The next node that brings start values knows better, also in a global state. */
  acceptNextStartValues(): void {
    this.acceptsNextStartValues = true;
  }

  /** What nodes declare from now on is new again. */
  forgetDeclaredValues(): void {
    this.declaredValues.clear();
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
  sourceOfEntry(path: string): Source | undefined {
    return this.shared.entries.get(path)?.source;
  }

  /** What has changed any entry last; none when a node has just declared it. */
  get sourceOfLatestChange(): Source | undefined {
    return this.shared.sourceOfLatestChange;
  }

  rollBack(edit: Edit): void {
    const refused = [...this.shared.entries].filter(([, entry]) => entry.source === edit);
    this.storeAndNotify(refused.map(([path, entry]) => [path, rollBackIfFailed(entry)]));
  }

  /** What the shopper has done that can be seen in it. */
  get edits(): readonly Edit[] {
    return [...this.shared.entries.values()].flatMap(({ source }) => (source instanceof Edit ? source : []));
  }

  set(path: string, value: unknown, source: Source = new Edit()): void {
    this.setAll([[path, value]], source);
  }

  /** Several entries at once. Those who listen to the whole state are told once. Without `source` they count as unchanged. */
  setAll(values: Iterable<readonly [path: string, value: unknown]>, source?: Source): void {
    const { entries } = this.shared;
    if (source instanceof Edit) source.holders.add(this);
    this.storeAndNotify(
      [...values].map(([path, value]) => [path, withNewValue(entries.get(path), value ?? null, source)]),
    );
  }

  /** The backend says so, and doesn't know yet what the shopper has made of it. */
  setRollBackValue(path: string, value: unknown, source: Source): void {
    const { entries } = this.shared;
    const last = entries.get(path);
    if (!last) return;
    entries.set(path, withNewRollBackValue(last, value, source));
    this.entriesWithNewRollBackValue.add(path);
    // Observers have calculated the entry. They do so again, as the new document may bring them another price.
    if (last.source instanceof Edit && last.source.cascadeDepth > 0) this.notify(new Map([[path, value]]));
  }

  /** Beside what the backend has said anew stands something that was calculated before, and the backend had nothing to say to that. */
  get mixesOldAndNewValues(): boolean {
    for (const path of this.entriesWithNewRollBackValue)
      if (!(this.sourceOfEntry(path) instanceof Edit)) this.entriesWithNewRollBackValue.delete(path);
    const edits = [...this.entriesWithNewRollBackValue].map((path) => this.sourceOfEntry(path) as Edit);
    return edits.some(({ hasOwnCall, isPending }) => hasOwnCall && !isPending);
  }

  /** Keeps what is being typed: conditions see it, but nobody is told. */
  setWithoutNotifying(path: string, value: unknown, source = new Edit()): void {
    const { entries, silentChanges } = this.shared;
    if (!silentChanges.has(path)) silentChanges.set(path, this.get(path));
    entries.set(path, { value, source });
  }

  private storeAndNotify(values: readonly (readonly [path: string, entry: OptimisticValue])[]): void {
    const { entries, silentChanges, sharedBy } = this.shared;
    const changed = new Map<string, unknown>();
    for (const [path, entry] of values) {
      const last = entries.get(path);
      entries.set(path, entry);
      if (last && Object.is(last.value, entry.value)) continue;
      changed.set(path, last?.value);
      this.shared.sourceOfLatestChange = entry.source;
    }
    if (changed.size === 0) return;
    for (const [path, before] of silentChanges) changed.set(path, before);
    silentChanges.clear();
    for (const state of [...sharedBy]) state.notify(changed);
  }

  subscribeToEntry(path: string, listener: Listener): () => void {
    const listeners = this.listeners.get(path) ?? new Listeners();
    this.listeners.set(path, listeners);
    return this.addListener(listeners, listener, () => {
      if (listeners.isEmpty && this.listeners.get(path) === listeners) this.listeners.delete(path);
    });
  }

  subscribeToAllEntries(listener: (changed: ChangedEntries) => void): () => void {
    return this.addListener(this.listenersToAll, listener);
  }

  private addListener<T>(listeners: Listeners<T>, listener: (told: T) => void, end?: () => void): () => void {
    this.shared.sharedBy.add(this);
    const stop = listeners.add(listener);
    return () => {
      stop();
      end?.();
      if (this.listeners.size === 0 && this.listenersToAll.isEmpty) this.shared.sharedBy.delete(this);
    };
  }

  private notify(changed: ChangedEntries): void {
    for (const path of changed.keys()) this.listeners.get(path)?.notify();
    this.listenersToAll.notify(changed);
  }

  private detachFromOtherPage(): void {
    const { entries, silentChanges, sharedBy } = this.shared;
    sharedBy.delete(this);
    // What other pages have made of theirs holds until this one says something.
    const own = new Map([...entries].map(([path, { value }]) => [path, { value }]));
    this.shared = { entries: own, silentChanges: new Map(silentChanges), sharedBy: new Set([this]) };
    this.inheritedFrom = undefined;
  }
}

function readStartValues({ contextData }: NodeContext): (readonly [path: string, value: unknown])[] {
  return contextData
    .map(({ path, value }) => [path, readStartValue(value)] as const)
    .filter(([, value]) => value !== undefined && value !== null);
}

/** Documents write a component's key as "key|:|name". A text that begins like a token but names none is left out. */
function readStartValue(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const parts = value.split('|:|');
  if (parts[0] === 'key' || parts[0] === 'globalObjectKey') return parts.at(-1);
  return value.startsWith('qx-') && !findDesignTokenFamily(value) ? undefined : value;
}
