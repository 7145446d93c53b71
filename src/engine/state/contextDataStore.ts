import type { NodeContext } from '../nodes/node';
import type { EntrySetByUser } from '../nodes/userInput';
import { ContextState } from './contextState';
import { type Edit, Timeline } from './timeline';

/** How long a new state waits for its node to be mounted. React may discard a node that it has begun to render. */
const unusedStateLifetimeMs = 10_000;

type Id = NodeContext['id'];

/** The mounted nodes of one page that share a state. */
interface Usage {
  readonly page: ContextDataStore;
  readonly state: ContextState;
  nodeCount: number;
}

/**
 * The states that one page can use, by id. A page that declares values for an id gets its own state for that id. So two
 * product pages can use the same id without overwriting each other's values, and a page is unchanged when the shopper
 * goes back to it.
 */
export class ContextDataStore {
  /** The states whose nodes are being rendered, but aren't mounted yet. */
  private readonly preparedStates = new Map<Id, ContextState>();
  /**
   * The ids of this page's own states that were removed. For these ids, the page doesn't fall back to the states of
   * other pages.
   */
  private readonly endedIds = new Set<Id>();
  /**
   * What the shopper had entered in states that have since been removed, grouped by edit. It is restored when the
   * control is mounted again, for example because a tray reopens.
   */
  private readonly removedEntriesByEdit = new WeakMap<Edit, readonly EntrySetByUser[]>();
  /** Mounted states that a second node will use. That node is being rendered, but isn't mounted yet. */
  private readonly reservedStates = new WeakSet<ContextState>();

  /**
   * `usages` are the mounted states of all pages, those of the latest page last. `missingStateCreators` create the
   * states of nodes that aren't rendered yet, such as rows below the screen. `restoredEntries` are values that the
   * shopper had set before the page or the app was closed.
   */
  constructor(
    private readonly usages = new Map<Id, readonly Usage[]>(),
    private readonly timeline = new Timeline(),
    private readonly missingStateCreators = new Set<() => void>(),
    private restoredEntries: readonly EntrySetByUser[] = [],
  ) {}

  /** Returns a store with the same states for another page. */
  createPageStoreWithSharedStates(timeline?: Timeline, restoredEntries?: readonly EntrySetByUser[]): ContextDataStore {
    return new ContextDataStore(this.usages, timeline, this.missingStateCreators, restoredEntries);
  }

  /** The states that only this page uses, and that are removed with the page. */
  get statesRemovedWithThisPage(): readonly ContextState[] {
    const states = [...this.usages.keys()].flatMap((id) => this.findStateMountedOnThisPage(id) ?? []);
    return states.filter(({ isRemovedWithPage }) => isRemovedWithPage);
  }

  /**
   * Returns the state with this id from this page, or else from the latest page that has such a state. The state may
   * belong to a node that isn't drawn yet, such as a row below the screen. The states of all such nodes are then
   * created.
   */
  findOrCreateDeclaredState(id: Id): ContextState | undefined {
    const existing = this.findStateUsableOnThisPage(id);
    if (existing) return existing;
    this.createStatesOfUndrawnNodes();
    return this.findStateUsableOnThisPage(id);
  }

  /** Returns all states that this page can use, including those of nodes that aren't drawn yet. */
  listStatesCreatingMissing(): ContextState[] {
    this.createStatesOfUndrawnNodes();
    return [...this.usages.keys()].flatMap((id) => this.findStateUsableOnThisPage(id) ?? []);
  }

  /**
   * Registers a function that creates states when a missing one is needed. Returns a function that removes the
   * registration.
   */
  addCreatorOfMissingStates(createStates: () => void): () => void {
    this.missingStateCreators.add(createStates);
    return () => void this.missingStateCreators.delete(createStates);
  }

  /**
   * Returns the state for a node that is being rendered. All nodes of a page with the same context id share one state.
   * A new state is removed again if its node is never mounted.
   */
  takeOverOrCreateStateForNode(context: NodeContext): ContextState {
    const existingState = this.findGlobalOrMountedStateFor(context);
    if (existingState) {
      // Remember that this node takes over the state. The node that has used the state so far may be unmounted before
      // this one is mounted.
      this.reservedStates.add(existingState);
      return existingState;
    }
    // Until its first node is mounted, a new state is kept in `preparedStates`, where the other nodes find it.
    const state = this.preparedStates.get(context.id) ?? this.createState(context);
    // The node needs its start values for its first render.
    state.applyStartValuesOncePerMount(context);
    return state;
  }

  /** Keeps a state while its node is mounted. Returns a function to call when the node is unmounted. */
  keepStateWhileMounted(state: ContextState): () => void {
    this.forgetPreparedState(state);
    this.reservedStates.delete(state);
    const usage = this.findOrAddUsage(state);
    usage.nodeCount++;
    return () => {
      usage.nodeCount--;
      if (usage.nodeCount === 0) this.endUsage(usage);
    };
  }

  /** Called when the last node of this page that uses the state is unmounted. */
  private endUsage(usage: Usage): void {
    const { state } = usage;
    if (state.isRemovedWithPage) {
      this.endedIds.add(state.id);
      this.rememberEntriesSetByControls(state);
    }
    // Another node may already be taking over the state, for example because a row now shows the next product. That
    // node's start values must replace the current values, even if they equal the previous start values.
    if (this.reservedStates.has(state)) state.treatNextStartValuesAsNew();
    this.removeUsageUnlessLastOfGlobalState(usage);
  }

  /**
   * Called when a control is mounted again. The shopper's edit in this control may also have set entries in a state of
   * the page. If that state has been removed since, this method restores those entries.
   */
  restoreRemovedEntriesSetBy(edit: Edit): void {
    const entries = this.removedEntriesByEdit.get(edit);
    if (!entries) return;
    this.removedEntriesByEdit.delete(edit);
    // The nodes around the control are mounted after it, and may declare new values. Restore the old values only after
    // these nodes are mounted, so that they don't overwrite the new ones.
    queueMicrotask(() => {
      for (const entry of entries) this.findStateMountedOnThisPage(entry.id)?.restoreUnlessRedeclaredOrEdited(entry);
    });
  }

  /**
   * Lets the next page replace all current values, even those of global states. Called when the current values come
   * from a stored page, which may be outdated.
   */
  letNextPageResetStates(): void {
    for (const id of this.usages.keys()) this.findStateUsableOnThisPage(id)?.letNextNodeResetValues();
  }

  /** Removes all states after a sign-out, so that the next account doesn't see any values of the previous one. */
  forgetAllStates(): void {
    this.usages.clear();
    this.preparedStates.clear();
  }

  /** Returns the global state for a node. If there is none, returns the state of the mounted nodes on this page. */
  private findGlobalOrMountedStateFor({ id, keepState }: NodeContext): ContextState | undefined {
    const state = this.findStateUsableOnThisPage(id);
    if (!state?.isKeptBetweenPages) return this.findStateMountedOnThisPage(id);
    // An id can't stand for a global state and for the state of a single page at the same time.
    if (!keepState) throw new Error(globalStateMessage(id));
    return state;
  }

  /** Returns the state with this id from this page, or else from the latest page that has such a state. */
  private findStateUsableOnThisPage(id: Id): ContextState | undefined {
    const stateOfThisPage = this.findStateMountedOnThisPage(id) ?? this.preparedStates.get(id);
    if (stateOfThisPage) return stateOfThisPage;
    // Once this page has had a state of its own with this id, it no longer uses the local states of other pages.
    const mayUseLocalStates = !this.endedIds.has(id);
    return this.usagesOf(id).findLast(({ state }) => state.isKeptBetweenPages || mayUseLocalStates)?.state;
  }

  private createStatesOfUndrawnNodes(): void {
    const creators = [...this.missingStateCreators];
    this.missingStateCreators.clear();
    for (const createStates of creators) createStates();
  }

  private findStateMountedOnThisPage(id: Id): ContextState | undefined {
    return this.usagesOf(id).find(({ page }) => page === this)?.state;
  }

  private usagesOf(id: Id): readonly Usage[] {
    return this.usages.get(id) ?? [];
  }

  private findOrAddUsage(state: ContextState): Usage {
    const usages = this.usagesOf(state.id);
    const existing = usages.find((usage) => usage.page === this && usage.state === state);
    if (existing) return existing;
    const usage = { page: this, state, nodeCount: 0 };
    this.usages.set(state.id, [...usages, usage]);
    return usage;
  }

  private removeUsageUnlessLastOfGlobalState(usage: Usage): void {
    const { state } = usage;
    const otherUsages = this.usagesOf(state.id).filter((other) => other !== usage);
    // Pages find a global state through its list of usages. So the last usage stays in the list, even when its node is
    // gone.
    if (state.isKeptBetweenPages && !otherUsages.some((other) => other.state === state)) return;
    if (otherUsages.length > 0) this.usages.set(state.id, otherUsages);
    else this.usages.delete(state.id);
  }

  /**
   * Called when a state is removed. Keeps the entries that controls have set, so that `restoreRemovedEntriesSetBy` can
   * restore them.
   */
  private rememberEntriesSetByControls({ entriesSetByUser }: ContextState): void {
    for (const entry of entriesSetByUser.filter(({ edit }) => edit.isInputValue)) {
      const earlierEntries = this.removedEntriesByEdit.get(entry.edit) ?? [];
      this.removedEntriesByEdit.set(entry.edit, [...earlierEntries, entry]);
    }
  }

  /**
   * Creates the state of a node that is being rendered. If the node isn't mounted within 10 seconds, the state is
   * removed again.
   */
  private createState(context: NodeContext): ContextState {
    const stateOfOtherPage = this.findStateUsableOnThisPage(context.id);
    const state = new ContextState(context, stateOfOtherPage, this.timeline);
    this.moveRestoredEntriesInto(state);
    this.preparedStates.set(context.id, state);
    setTimeout(() => this.forgetPreparedState(state), unusedStateLifetimeMs);
    return state;
  }

  /** Restores the entries that the shopper had set before the page or the app was closed. */
  private moveRestoredEntriesInto(state: ContextState): void {
    const entries = this.restoredEntries.filter(({ id }) => id === state.id);
    if (entries.length === 0) return;
    this.restoredEntries = this.restoredEntries.filter(({ id }) => id !== state.id);
    state.restoreIntoNewState(entries);
  }

  private forgetPreparedState(state: ContextState): void {
    if (this.preparedStates.get(state.id) === state) this.preparedStates.delete(state.id);
  }
}

function globalStateMessage(id: Id): string {
  return `It's not allowed replace the global state with local during application lifecycle. Make sure that contextData with id ${id} is global in whole lifecycle or clear it before set again. The global state is set by the flag keepState`;
}
