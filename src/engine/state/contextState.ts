import { deepEqual } from '../../records/values';
import type { NodeContext } from '../nodes/node';
import type { EntrySetByUser } from '../nodes/userInput';
import { findDesignTokenFamily } from './findDesignTokenFamily';
import { type Listener, Listeners } from './listeners';
import {
  createValueWithRollBackIfEdit,
  findLatestUnrefusedValue,
  insertIntoRollBackChain,
  isDeclaredOrEarlierUserValue,
  mapWithRollBackValues,
  type OptimisticValue,
} from './optimisticValue';
import { Edit, type Source, Timeline, type ValueHolder } from './timeline';

/** The names of entries that have changed, with their previous values. */
type ChangedEntries = ReadonlyMap<string, unknown>;

/** The value that a document declares for an entry. */
type StartValue = readonly [path: string, value: unknown];

/** The entries of a state. Several pages can share them. */
interface SharedEntries {
  readonly entries: Map<string, OptimisticValue>;
  /** The source of the latest change to any entry. It counts as the cause of what observers and components do next. */
  sourceOfLatestChange?: Source | undefined;
  /**
   * Previous values of entries that were changed without notifying listeners. The next notification includes these
   * changes.
   */
  readonly silentChanges: Map<string, unknown>;
  readonly sharedBy: Set<ContextState>;
}

/**
 * The state shared by all nodes that are on the same page and have the same context id. It consists of named entries.
 * In documents, the name of an entry is called `path`. Listeners subscribe to single entries, so a change is cheap even
 * if many nodes use the state.
 */
export class ContextState implements ValueHolder {
  private shared: SharedEntries;
  /** The contexts whose start values have been applied. */
  private readonly appliedContexts = new WeakSet<NodeContext>();
  /** The latest value that documents have declared for each entry. */
  private readonly declaredValues = new Map<string, unknown>();
  /**
   * Entries for which the backend sent a new value before it knew the shopper's edit. The new value is only shown if
   * the edit is rolled back.
   */
  private readonly entriesWithHiddenNewValue = new Set<string>();
  /**
   * Whether the next start values replace the current ones, even in a global state. Set when the current values come
   * from a stored page.
   */
  private mayNextNodeResetValues = false;
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners<ChangedEntries>();

  /**
   * `firstContext` is the context of the node for which the state was created. `inheritedFrom` is the state with the
   * same id on another page. This page reads and changes that state until it declares values of its own.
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

  /** Whether the state is removed with its page. False if it is global, or still uses the values of another page. */
  get isRemovedWithPage(): boolean {
    return this.inheritedFrom === undefined && !this.isKeptBetweenPages;
  }

  /** Whether all pages share the state, even after the page that has created it is closed. */
  get isKeptBetweenPages(): boolean {
    return this.firstContext.keepState;
  }

  /**
   * Applies the start values that a node declares, once for each context. Returns a function to call when the node is
   * removed or gets another context. If the same context is used again after that, its start values are applied again.
   */
  applyStartValuesOncePerMount(context: NodeContext): () => void {
    // A global state keeps the values of its first node, unless these come from a page that was stored on the phone.
    const keepsFirstValues = this.isKeptBetweenPages && !this.mayNextNodeResetValues && context !== this.firstContext;
    if (!keepsFirstValues && !this.appliedContexts.has(context)) {
      this.mayNextNodeResetValues = false;
      this.appliedContexts.add(context);
      this.applyNewerStartValues(context);
    }
    return () => void this.appliedContexts.delete(context);
  }

  /**
   * Sets the entries to the start values of a node. Start values that are older than the shopper's edits aren't shown,
   * but kept in case the edit is rolled back.
   */
  private applyNewerStartValues(context: NodeContext): void {
    // First compare all start values with the current state, and only then change the state.
    const startValues = readStartValues(context);
    const newerValues = startValues.filter(([path, value]) =>
      this.mayDeclaredValueReplaceCurrentValue(context, path, value),
    );
    const olderValues = startValues.filter((startValue) => !newerValues.includes(startValue));
    const valuesToRemember = startValues.filter(([path]) => this.mustRememberDeclaredValue(context, path));

    const source = this.timeline.sourceOrCurrentlyDrawnSource(context);
    for (const [path, value] of valuesToRemember) this.declaredValues.set(path, value);
    for (const [path, value] of olderValues) this.storeForRollBack(path, value, source);
    if (newerValues.length === 0) return;
    // Two product pages may use the same state id. Copy the inherited entries first, so that changes on this page don't
    // affect the other page.
    this.replaceSharedEntriesWithOwnCopy();
    this.setAll(newerValues, source);
  }

  /**
   * Whether to remember the value that a document declares for an entry. If a later document only repeats a remembered
   * value, it doesn't undo the shopper's edits.
   */
  private mustRememberDeclaredValue(context: NodeContext, path: string): boolean {
    // This document may have been requested while the shopper's edit was still on its way to the backend. If a later
    // document has the same value, the backend has rejected the edit. The value must then count as new, so that it
    // replaces the edit.
    return !this.timeline.wasRequestedWhileEditPending(context, this.sourceOfEntry(path));
  }

  /** Whether a value that a document declares may replace the current value of the entry. */
  private mayDeclaredValueReplaceCurrentValue(context: NodeContext, path: string, value: unknown): boolean {
    // Until this page has values of its own, it uses those of another page. The document of this page may overwrite all
    // of these inherited values, even the shopper's edits.
    const currentSource = this.inheritedFrom ? undefined : this.sourceOfEntry(path);
    const isRepeated =
      this.declaredValues.has(path) && isDeclaredOrEarlierUserValue(this.getDeclaredValueWithRollBacks(path), value);
    return this.timeline.mayDocumentReplaceCurrentValue(context, currentSource, !isRepeated);
  }

  /** The entries that the shopper has set, each with what is needed to restore it later. */
  get entriesSetByUser(): readonly EntrySetByUser[] {
    const { id } = this;
    return [...this.shared.entries].flatMap(([path, { value, source }]) =>
      source instanceof Edit
        ? [{ id, path, value, seen: this.getDeclaredValueWithRollBacks(path), edit: source.firstTriggeringEditOrSelf }]
        : [],
    );
  }

  /**
   * Returns the value that the documents last declared for an entry, with the shopper's own earlier values for that
   * entry in the `rollBackTo` chain.
   */
  private getDeclaredValueWithRollBacks(path: string): OptimisticValue {
    return { value: this.declaredValues.get(path), rollBackTo: this.shared.entries.get(path)?.rollBackTo };
  }

  /**
   * Restores entries that the shopper had set before the page or the app was closed. Called before the state has any
   * nodes.
   */
  restoreIntoNewState(entries: readonly EntrySetByUser[]): void {
    this.replaceSharedEntriesWithOwnCopy();
    for (const { path, value, seen, edit } of entries) {
      // The value from before the edit is stored first, so that a refused edit can be rolled back to it.
      this.declaredValues.set(path, seen.value);
      this.shared.entries.set(path, seen);
      this.set(path, value, edit);
    }
  }

  /**
   * Restores a value that the shopper had set before the nodes that used it were removed, for example because a tray
   * was closed. Does nothing if the page or the shopper has set a newer value since.
   */
  restoreUnlessRedeclaredOrEdited({ path, value, seen, edit }: EntrySetByUser): void {
    const hasNewDeclaredValue = !this.has(path) || !isDeclaredOrEarlierUserValue(seen, this.declaredValues.get(path));
    const hasNewerEdit = this.sourceOfEntry(path) instanceof Edit;
    if (!hasNewDeclaredValue && !hasNewerEdit) this.set(path, value, edit);
  }

  /**
   * Allows the next node that uses this state to replace the current values with its start values, even if the state is
   * global.
   */
  letNextNodeResetValues(): void {
    this.mayNextNodeResetValues = true;
  }

  /**
   * Forgets the start values received so far. The next start values are then applied even if they are unchanged, and
   * may replace the shopper's edits.
   */
  treatNextStartValuesAsNew(): void {
    this.declaredValues.clear();
  }

  has(path: string): boolean {
    return this.shared.entries.has(path);
  }

  /** Returns undefined if there is no such entry, and null if the entry is empty. */
  get(path: string): unknown {
    return this.shared.entries.get(path)?.value;
  }

  /** Returns the entry's value from before the edit. Also ignores changes by observers that reacted to the edit. */
  getWithout(edit: Edit | undefined, path: string): unknown {
    let entry = this.shared.entries.get(path);
    while (entry?.source instanceof Edit && entry.source.firstTriggeringEditOrSelf === edit) entry = entry.rollBackTo;
    return entry?.value;
  }

  /** Returns the values that all entries would have if the edit had never been made. */
  valuesWithout(edit: Edit | undefined): ReadonlyMap<string, unknown> {
    return new Map([...this.shared.entries.keys()].map((path) => [path, this.getWithout(edit, path)]));
  }

  /** Returns a copy of all entries. */
  values(): ReadonlyMap<string, unknown> {
    return new Map([...this.shared.entries].map(([path, { value }]) => [path, value]));
  }

  /** Returns the edit or response that has set the entry. Undefined if nothing has changed the declared value. */
  sourceOfEntry(path: string): Source | undefined {
    return this.shared.entries.get(path)?.source;
  }

  /** The edit or response that made the most recent change to any entry. */
  get sourceOfLatestChange(): Source | undefined {
    return this.shared.sourceOfLatestChange;
  }

  rollBack(edit: Edit): void {
    const refused = [...this.shared.entries].filter(([, entry]) => entry.source === edit);
    this.setEntries(refused.map(([path, entry]) => [path, findLatestUnrefusedValue(entry)]));
  }

  /** The edits that have set the current values. */
  get editsBehindCurrentValues(): readonly Edit[] {
    return [...this.shared.entries.values()].flatMap(({ source }) => (source instanceof Edit ? source : []));
  }

  set(path: string, value: unknown, source: Source = new Edit()): void {
    this.setAll([[path, value]], source);
  }

  /** Sets several entries and notifies listeners once. Values without a `source` can be replaced by any document. */
  setAll(values: Iterable<readonly [path: string, value: unknown]>, source?: Source): void {
    const { entries } = this.shared;
    if (source instanceof Edit) source.holders.add(this);
    this.setEntries(
      [...values].map(([path, value]) => [
        path,
        createValueWithRollBackIfEdit(entries.get(path), value ?? null, source),
      ]),
    );
  }

  /**
   * Stores a value from a response that is older than the shopper's latest edit. The value is shown only if that edit
   * is refused.
   */
  storeForRollBack(path: string, value: unknown, source: Source | undefined): void {
    const { entries } = this.shared;
    const current = entries.get(path);
    if (!current || !source) return;
    entries.set(path, insertIntoRollBackChain(current, value, source));
    this.entriesWithHiddenNewValue.add(path);
    // The entry may be a total that observers have calculated from a price. The response may have changed the price,
    // too.
    if (current.source instanceof Edit && current.source.isMadeByObserver) this.recalculateUnlessEqual(path, value);
  }

  /** Lets observers calculate an entry again, unless it already equals the value that the backend has calculated. */
  private recalculateUnlessEqual(path: string, valueOfBackend: unknown): void {
    // Observers run if an entry differs from its previous value, so they get the backend's value as the previous one.
    this.notify(new Map([[path, valueOfBackend]]));
  }

  /**
   * Applies a change from a response that is older than the shopper's latest edit, such as an insertion into a list.
   * Also changes the earlier values that are kept for a rollback, so that a rollback doesn't lose the insertion.
   * Returns whether the current value has changed.
   */
  changeWithRollBackValues(path: string, change: (value: unknown) => unknown): boolean {
    const current = this.shared.entries.get(path);
    if (!current) return false;
    const changed = mapWithRollBackValues(current, change);
    this.setEntries([[path, changed]]);
    return !deepEqual(changed.value, current.value);
  }

  /**
   * Whether the page still shows the result of an edit although a response has brought a newer value. An old total may
   * then stand next to a new price, so the page has to be reloaded.
   */
  get hidesNewerValuesBehindSettledEdits(): boolean {
    return [...this.entriesWithHiddenNewValue].some((path) => {
      const source = this.sourceOfEntry(path);
      // Ignore an edit until its own request has been answered: the response to that request may still update this
      // value.
      return source instanceof Edit && source.ownCall !== undefined && !source.mayStillFail;
    });
  }

  /**
   * Sets an entry without notifying listeners, for example at each key press in a text field. The conditions of actions
   * use the new value at once. Listeners are notified with the next change.
   */
  setWithoutNotifying(path: string, value: unknown, source = new Edit()): void {
    const { entries, silentChanges } = this.shared;
    if (!silentChanges.has(path)) silentChanges.set(path, this.get(path));
    entries.set(path, { value, source });
  }

  /** Stores entries, and notifies the listeners of all pages that share them if a visible value has changed. */
  private setEntries(newEntries: readonly (readonly [path: string, entry: OptimisticValue])[]): void {
    const previousValues = new Map<string, unknown>();
    for (const [path, entry] of newEntries) {
      const previous = this.shared.entries.get(path);
      this.shared.entries.set(path, entry);
      if (previous && Object.is(previous.value, entry.value)) continue;
      previousValues.set(path, previous?.value);
      this.shared.sourceOfLatestChange = entry.source;
    }
    this.forgetHiddenValuesUnlessEdited(newEntries.map(([path]) => path));
    if (previousValues.size > 0) this.notifyAllPages(previousValues);
  }

  /** An edit may hide a newer value of the backend. Entries that no longer show an edit show the newest value again. */
  private forgetHiddenValuesUnlessEdited(paths: readonly string[]): void {
    for (const path of paths)
      if (!(this.sourceOfEntry(path) instanceof Edit)) this.entriesWithHiddenNewValue.delete(path);
  }

  private notifyAllPages(previousValues: ChangedEntries): void {
    const { silentChanges, sharedBy } = this.shared;
    const changed = new Map([...previousValues, ...silentChanges]);
    silentChanges.clear();
    // A listener can add or remove pages, so the loop uses a copy.
    for (const state of [...sharedBy]) state.notify(changed);
  }

  subscribeToEntry(path: string, listener: Listener): () => void {
    const listeners = this.listeners.get(path) ?? new Listeners();
    this.listeners.set(path, listeners);
    return this.addListener(listeners, listener);
  }

  subscribeToAllEntries(listener: (changed: ChangedEntries) => void): () => void {
    return this.addListener(this.listenersToAll, listener);
  }

  private addListener<T>(listeners: Listeners<T>, listener: (value: T) => void): () => void {
    this.shared.sharedBy.add(this);
    const removeListener = listeners.add(listener);
    return () => {
      removeListener();
      // Without listeners, this page is no longer notified of changes, so that a closed page can be removed from
      // memory.
      const hasListeners = [this.listenersToAll, ...this.listeners.values()].some(({ isEmpty }) => !isEmpty);
      if (!hasListeners) this.shared.sharedBy.delete(this);
    };
  }

  private notify(changed: ChangedEntries): void {
    for (const path of changed.keys()) this.listeners.get(path)?.notify();
    this.listenersToAll.notify(changed);
  }

  /**
   * If this page uses the entries of another page, gives this page a copy of its own. From then on, a change on one
   * page doesn't affect the other.
   */
  private replaceSharedEntriesWithOwnCopy(): void {
    if (!this.inheritedFrom) return;
    const { entries, silentChanges, sharedBy } = this.shared;
    sharedBy.delete(this);
    // Copy the values without their sources. A value without a source counts as a default, which every document of this
    // page may replace.
    const copy = new Map([...entries].map(([path, { value }]) => [path, { value }]));
    this.shared = { entries: copy, silentChanges: new Map(silentChanges), sharedBy: new Set([this]) };
    this.inheritedFrom = undefined;
  }
}

function readStartValues({ contextData }: NodeContext): StartValue[] {
  return contextData
    .map(({ path, value }) => [path, readStartValue(value)] as const)
    .filter(([, value]) => value !== undefined && value !== null);
}

/**
 * Reads a start value. For a component's key, such as "key|:|name", returns only the name. For an unknown design token,
 * such as "qx-color-nowhere", returns undefined.
 */
function readStartValue(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const parts = value.split('|:|');
  if (parts[0] === 'key' || parts[0] === 'globalObjectKey') return parts.at(-1);
  return value.startsWith('qx-') && !findDesignTokenFamily(value) ? undefined : value;
}
