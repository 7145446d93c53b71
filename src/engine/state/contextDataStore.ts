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
 * All states of the app by their ids, as one page sees them. A page that declares values for an id gets a state of its
 * own. So two product pages can use the same id without changing each other, and going back shows the page as it was.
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
   * The entries that each edit of a control had set in states that no longer exist. When the control is mounted again,
   * for example because a tray reopens, these entries are restored.
   */
  private readonly removedEntriesByEdit = new WeakMap<Edit, readonly EntrySetByUser[]>();
  /** Mounted states that another node is about to use, because that node is being rendered. */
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
  createStoreWithSharedStates(timeline?: Timeline, restoredEntries?: readonly EntrySetByUser[]): ContextDataStore {
    return new ContextDataStore(this.usages, timeline, this.missingStateCreators, restoredEntries);
  }

  /** The states that only this page uses, and that are removed with the page. */
  get statesOwnedByThisPage(): readonly ContextState[] {
    const states = [...this.usages.keys()].flatMap((id) => this.findStateMountedOnThisPage(id) ?? []);
    return states.filter(({ isRemovedWithPage }) => isRemovedWithPage);
  }

  /**
   * Returns the state with this id from this page, or else from the latest page that has such a state. The state may
   * belong to a node that isn't drawn yet, such as a row below the screen. The states of all such nodes are then
   * created.
   */
  findState(id: Id): ContextState | undefined {
    const existing = this.findExistingState(id);
    if (existing) return existing;
    this.createStatesOfUndrawnNodes();
    return this.findExistingState(id);
  }

  /** Returns all states that this page can use, including those of nodes that aren't drawn yet. */
  listStates(): ContextState[] {
    this.createStatesOfUndrawnNodes();
    return [...this.usages.keys()].flatMap((id) => this.findExistingState(id) ?? []);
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
  prepareStateForNode(context: NodeContext): ContextState {
    // All pages share a global state. Any other state is only used again by nodes of the same page.
    const sharedState = this.findExistingState(context.id);
    const existingState = sharedState?.isGlobal ? sharedState : this.findStateMountedOnThisPage(context.id);
    if (existingState?.isGlobal && !context.keepState) throw new Error(globalStateMessage(context.id));
    if (existingState) {
      // The node that has used the state so far may be unmounted before the new one is mounted.
      this.reservedStates.add(existingState);
      return existingState;
    }
    const state = this.preparedStates.get(context.id) ?? this.createStateBeforeMount(context);
    // The node needs its start values for its first render.
    state.applyStartValues(context);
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
      const isStillUsed = usage.nodeCount > 0;
      if (isStillUsed) return;
      if (state.isRemovedWithPage) {
        this.endedIds.add(state.id);
        this.rememberEntriesSetByControls(state);
      }
      // A reserved state is taken over by another node, for example when a row shows the next product. All start values
      // of that node count as new.
      if (this.reservedStates.has(state)) state.treatNextStartValuesAsNew();
      this.removeUsage(usage);
    };
  }

  /**
   * Called when a control is mounted again. The edit of the control may also have changed a state of the page. If that
   * state was removed in the meantime, restores the entries that the edit had set.
   */
  restoreRemovedEntriesSetBy(edit: Edit): void {
    const entries = this.removedEntriesByEdit.get(edit);
    if (!entries) return;
    this.removedEntriesByEdit.delete(edit);
    // The nodes around the control are mounted after the control, and declare values of their own. The microtask runs
    // after that, so that a new value isn't replaced by a restored one.
    queueMicrotask(() => {
      for (const entry of entries) this.findStateMountedOnThisPage(entry.id)?.restoreEntry(entry);
    });
  }

  /**
   * Lets the next page replace all values, because the current values come from a stored page, which may be outdated.
   */
  letNextPageResetGlobalStates(): void {
    for (const id of this.usages.keys()) this.findExistingState(id)?.letNextNodeResetValues();
  }

  /** Removes all states after a sign-out, so that the next account doesn't see any values of the previous one. */
  clearAllStates(): void {
    this.usages.clear();
    this.preparedStates.clear();
  }

  /** Returns the state with this id from this page, or else from the latest page that has such a state. */
  private findExistingState(id: Id): ContextState | undefined {
    const stateOfThisPage = this.findStateMountedOnThisPage(id) ?? this.preparedStates.get(id);
    if (stateOfThisPage) return stateOfThisPage;
    // Once this page has had a state of its own with this id, it no longer uses the local states of other pages.
    const mayUseLocalStates = !this.endedIds.has(id);
    return this.usagesOf(id).findLast(({ state }) => state.isGlobal || mayUseLocalStates)?.state;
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

  private removeUsage(usage: Usage): void {
    const { state } = usage;
    const otherUsages = this.usagesOf(state.id).filter((other) => other !== usage);
    // Pages find a global state through its list of usages. So the last usage stays in the list, even when its node is
    // gone.
    if (state.isGlobal && !otherUsages.some((other) => other.state === state)) return;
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
  private createStateBeforeMount(context: NodeContext): ContextState {
    const stateOfOtherPage = this.findExistingState(context.id);
    const state = new ContextState(context, stateOfOtherPage, this.timeline);
    this.restoreEntriesOf(state);
    this.preparedStates.set(context.id, state);
    setTimeout(() => this.forgetPreparedState(state), unusedStateLifetimeMs);
    return state;
  }

  /** Restores the entries that the shopper had set before the page or the app was closed. */
  private restoreEntriesOf(state: ContextState): void {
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
