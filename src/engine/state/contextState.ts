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

/** The initial value that a document gives to one entry of a state. */
type StartValue = readonly [path: string, value: unknown];

/** The entries of a state. Several pages can share them. */
interface SharedEntries {
  readonly entries: Map<string, OptimisticValue>;
  /**
   * The edit or response that made the latest change to any entry. Changes that observers and components make in
   * reaction are attributed to this edit or response.
   */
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
   * Whether the next node that uses this state may replace the current values with its own start values, even if the
   * state is global. Set when the current values come from a stored copy of a page.
   */
  private mayNextNodeResetValues = false;
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners<ChangedEntries>();

  /**
   * `firstContext` is the context of the node for which the state was created. `inheritedFrom` is the state with the
   * same id on another page. This page uses the values of that state until a document of this page declares new ones.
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

  /**
   * Whether the state is removed with its page. False if the state is global, or if it still uses the values of another
   * page.
   */
  get isRemovedWithPage(): boolean {
    return this.inheritedFrom === undefined && !this.isKeptBetweenPages;
  }

  /** Whether the state is global: all pages share it, and it stays when the page that created it is closed. */
  get isKeptBetweenPages(): boolean {
    return this.firstContext.keepState;
  }

  /**
   * Applies the start values of a node when the node is mounted, but not again when it is merely redrawn. Call the
   * returned function when the node is removed or gets another `context`. After that call, mounting the node with the
   * same `context` applies the start values again.
   */
  applyStartValuesOncePerMount(context: NodeContext): () => void {
    // A global state keeps the start values of its first node. Exception: if these values come from a stored copy of a
    // page, they may be outdated, so the next node replaces them.
    const keepsFirstValues = this.isKeptBetweenPages && !this.mayNextNodeResetValues && context !== this.firstContext;
    if (!keepsFirstValues && !this.appliedContexts.has(context)) {
      this.mayNextNodeResetValues = false;
      this.appliedContexts.add(context);
      this.mergeStartValuesKeepingNewerEdits(context);
    }
    return () => void this.appliedContexts.delete(context);
  }

  /**
   * Sets the entries to the start values that a node declares. If a start value is older than the shopper's edit of an
   * entry, the edit stays. The start value is then only shown if the edit is rolled back.
   */
  private mergeStartValuesKeepingNewerEdits(context: NodeContext): void {
    const startValues = readStartValues(context);
    const { newerValues, olderValues } = this.splitIntoNewerAndOlderValues(context, startValues);
    // Remember the start values only now, because the comparison above needs those of the previous document.
    this.rememberDeclaredValues(context, startValues);

    const source = this.timeline.sourceOrCurrentlyDrawnSource(context);
    // If there is no `source`, an earlier document is being applied again, and its values have already been stored.
    if (source) for (const [path, value] of olderValues) this.applyOlderValue(path, value, source);
    if (newerValues.length > 0) this.stopSharingAndSetAll(newerValues, source);
  }

  /**
   * Sets several entries without changing other pages. Two product pages may use the same state id, so this page first
   * gets its own copy of the entries.
   */
  private stopSharingAndSetAll(values: readonly StartValue[], source: Source | undefined): void {
    this.replaceSharedEntriesWithOwnCopy();
    this.setAllAllowingRollBack(values, source);
  }

  /** Splits start values into those that may replace the current values, and those that are older. */
  private splitIntoNewerAndOlderValues(context: NodeContext, startValues: readonly StartValue[]) {
    const newerValues = startValues.filter(([path, value]) =>
      this.mayDeclaredValueReplaceCurrentValue(context, path, value),
    );
    const olderValues = startValues.filter((startValue) => !newerValues.includes(startValue));
    return { newerValues, olderValues };
  }

  /**
   * Remembers the values that a document declares. If a later document only repeats a remembered value, the shopper's
   * edit stays.
   */
  private rememberDeclaredValues(context: NodeContext, startValues: readonly StartValue[]): void {
    for (const [path, value] of startValues) {
      // This document was requested before the backend had the shopper's edit, so its value may be the old one. Don't
      // remember the value: if a later document still has it, the backend has rejected the edit, and the value must
      // replace the edit.
      const wasEditPending = this.timeline.wasRequestedWhileEditPending(context, this.sourceOfEntry(path));
      if (!wasEditPending) this.declaredValues.set(path, value);
    }
  }

  /** Whether a value that a document declares may replace the current value of the entry. */
  private mayDeclaredValueReplaceCurrentValue(context: NodeContext, path: string, value: unknown): boolean {
    // If the values are still those of another page, treat them as defaults: a document of this page may replace all of
    // them, even the shopper's edits.
    const currentSource = this.inheritedFrom ? undefined : this.sourceOfEntry(path);
    const isRepeated =
      this.declaredValues.has(path) && isDeclaredOrEarlierUserValue(this.getDeclaredValueWithRollBacks(path), value);
    return this.timeline.mayDocumentReplaceCurrentValue(context, currentSource, !isRepeated);
  }

  /** The entries that the shopper or an observer has set, with the data that is needed to restore them later. */
  get entriesSetByUserOrObservers(): readonly EntrySetByUser[] {
    const { id } = this;
    return [...this.shared.entries].flatMap(([path, { value, source }]) =>
      source instanceof Edit
        ? [{ id, path, value, seen: this.getDeclaredValueWithRollBacks(path), edit: source.firstTriggeringEditOrSelf }]
        : [],
    );
  }

  /**
   * Returns the value that the latest document declares for an entry. The `rollBackTo` chain of the result contains the
   * values that the shopper set earlier.
   */
  private getDeclaredValueWithRollBacks(path: string): OptimisticValue {
    return { value: this.declaredValues.get(path), rollBackTo: this.shared.entries.get(path)?.rollBackTo };
  }

  /**
   * Restores entries that the shopper set before the page or the app was closed. Call this before any node uses the
   * state.
   */
  restoreIntoNewState(entries: readonly EntrySetByUser[]): void {
    this.replaceSharedEntriesWithOwnCopy();
    for (const { path, value, seen, edit } of entries) {
      // First store the value from before the edit, so that it can be restored if the backend refuses the edit.
      this.declaredValues.set(path, seen.value);
      this.shared.entries.set(path, seen);
      this.set(path, value, edit);
    }
  }

  /**
   * Restores a value that the shopper set in a control. Called when the control is mounted again, for example because a
   * closed tray reopens. Does nothing if the page or the shopper has set a newer value since.
   */
  restoreUnlessRedeclaredOrEdited({ path, value, seen, edit }: EntrySetByUser): void {
    const hasNewDeclaredValue = !this.has(path) || !isDeclaredOrEarlierUserValue(seen, this.declaredValues.get(path));
    const hasNewerEdit = this.sourceOfEntry(path) instanceof Edit;
    if (!hasNewDeclaredValue && !hasNewerEdit) this.set(path, value, edit);
  }

  /**
   * Allows the next node that uses this state to replace the current values with the node's own start values. This also
   * applies to global states.
   */
  letNextNodeResetValues(): void {
    this.mayNextNodeResetValues = true;
  }

  /**
   * Forgets the start values that documents have declared so far. The next start values then count as new, even if they
   * are the same, and may replace the shopper's edits.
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

  /**
   * Returns the value that an entry would have without this edit. Also ignores changes by observers that reacted to the
   * edit.
   */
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

  /** Returns the edit or response that has set the entry. Undefined if the entry has a default value. */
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
    this.setAllAllowingRollBack([[path, value]], source);
  }

  /** Sets several entries and notifies listeners once. Values without a `source` can be replaced by any document. */
  setAllAllowingRollBack(values: Iterable<readonly [path: string, value: unknown]>, source?: Source): void {
    const { entries } = this.shared;
    // If the backend refuses the edit, the edit restores the previous values in all its `holders`.
    if (source instanceof Edit) source.holders.add(this);
    this.setEntries(
      [...values].map(([path, value]) => [
        path,
        createValueWithRollBackIfEdit(entries.get(path), value ?? null, source),
      ]),
    );
  }

  /**
   * Applies a value from a response that is older than the shopper's latest edit. The value is only shown if the
   * backend refuses that edit.
   */
  applyOlderValue(path: string, value: unknown, source: Source): void {
    this.storeForRollBack(path, value, source);
    // A value calculated by an observer may be wrong now, because the response may have changed the values it was
    // calculated from. Example: a total is wrong if the response changes the price.
    if (this.isCalculatedByObserver(path)) this.recalculateUnlessEqual(path, value);
  }

  private storeForRollBack(path: string, value: unknown, source: Source): void {
    const current = this.shared.entries.get(path);
    if (!current) return;
    this.shared.entries.set(path, insertIntoRollBackChain(current, value, source));
    this.entriesWithHiddenNewValue.add(path);
  }

  private isCalculatedByObserver(path: string): boolean {
    const source = this.sourceOfEntry(path);
    return source instanceof Edit && source.isMadeByObserver;
  }

  /**
   * Makes observers calculate an entry again, unless the entry already has the value that the backend has calculated.
   */
  private recalculateUnlessEqual(path: string, valueOfBackend: unknown): void {
    // `notify` runs the observers only if the entry differs from the value that is passed here. Pass the backend's
    // value, so that the observers run if the entry has a different value than the backend sent.
    this.notify(new Map([[path, valueOfBackend]]));
  }

  /**
   * Applies a change from the backend, such as a new item in a list, although the shopper has edited the entry since
   * the request. Also changes the earlier values that are kept for a rollback, so that a rollback doesn't lose the new
   * item. Returns whether the current value has changed.
   */
  changeWithRollBackValues(path: string, change: (value: unknown) => unknown): boolean {
    const current = this.shared.entries.get(path);
    if (!current) return false;
    const changed = mapWithRollBackValues(current, change);
    this.setEntries([[path, changed]]);
    return !deepEqual(changed.value, current.value);
  }

  /**
   * Whether the page still shows a value that the shopper has entered, although a response contained a newer one. The
   * page must then be loaded again, because its values may not match each other, for example an old total next to a new
   * price.
   */
  get hidesNewerValuesBehindSettledEdits(): boolean {
    return [...this.entriesWithHiddenNewValue].some((path) => {
      const source = this.sourceOfEntry(path);
      // Ignore an edit until its own request has been answered, because the response may still update this value.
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

  /** Stores entries. If a value has changed, notifies the listeners of all pages that share these entries. */
  private setEntries(newEntries: readonly (readonly [path: string, entry: OptimisticValue])[]): void {
    const previousValues = new Map<string, unknown>();
    for (const [path, entry] of newEntries) {
      const previousValue = this.get(path);
      this.storeEntry(path, entry);
      if (Object.is(entry.value, previousValue)) continue;
      previousValues.set(path, previousValue);
      this.shared.sourceOfLatestChange = entry.source;
    }
    if (previousValues.size > 0) this.notifyAllPages(previousValues);
  }

  private storeEntry(path: string, entry: OptimisticValue): void {
    this.shared.entries.set(path, entry);
    // A newer value from the backend can only be hidden behind an edit. The new entry doesn't come from an edit, so
    // nothing is hidden any more.
    if (!(entry.source instanceof Edit)) this.entriesWithHiddenNewValue.delete(path);
  }

  private notifyAllPages(previousValues: ChangedEntries): void {
    const { silentChanges, sharedBy } = this.shared;
    const changed = new Map([...previousValues, ...silentChanges]);
    silentChanges.clear();
    // Loop over a copy, because a listener can add or remove pages.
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
      // If this page has no listeners left, stop notifying it of changes. Otherwise, a closed page would stay in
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
   * If this page uses the entries of another page, creates a copy for this page. After that, a change on one page
   * doesn't affect the other.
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
