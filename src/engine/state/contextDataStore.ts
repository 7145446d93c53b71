import type { NodeContext } from '../nodes/node';
import type { EntrySetByUser } from '../nodes/userInput';
import { ContextState } from './contextState';
import { type Edit, Timeline } from './timeline';

/**
 * How long a new state is kept if its node isn't mounted. React may discard a node while rendering it, and then nothing
 * else would remove the state.
 */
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
  /** New states whose nodes are being rendered, but aren't mounted yet. */
  private readonly preparedStates = new Map<Id, ContextState>();
  /**
   * The ids of this page's removed states. If another page has a state with one of these ids, this page doesn't use
   * that state, unless it is global.
   */
  private readonly endedIds = new Set<Id>();
  /**
   * When a state is removed, the values that the shopper entered in controls are kept here, grouped by edit. They are
   * restored when the control is mounted again, for example because a tray reopens.
   */
  private readonly removedEntriesByEdit = new WeakMap<Edit, readonly EntrySetByUser[]>();
  /**
   * States that a new node will take over from an old node when the new node is mounted. If the old node is unmounted
   * before that, the state is kept for the new node, and the new node's start values replace the old ones.
   */
  private readonly reservedStates = new WeakSet<ContextState>();

  /**
   * - `usages`: the mounted states of all pages, by id. For each id, the state of the latest page comes last.
   * - `missingStateCreators`: functions that create the states of nodes that aren't rendered yet, such as rows below
   * the screen.
   * - `restoredEntries`: values that the shopper set before the page or the app was closed.
   */
  constructor(
    private readonly usages = new Map<Id, readonly Usage[]>(),
    private readonly timeline = new Timeline(),
    private readonly missingStateCreators = new Set<() => void>(),
    private restoredEntries: readonly EntrySetByUser[] = [],
  ) {}

  /** Creates the store of another page. Both pages can use each other's states. */
  createPageStoreWithSharedStates(timeline?: Timeline, restoredEntries?: readonly EntrySetByUser[]): ContextDataStore {
    return new ContextDataStore(this.usages, timeline, this.missingStateCreators, restoredEntries);
  }

  /** The states that only this page uses, and that are removed with the page. */
  get statesRemovedWithThisPage(): readonly ContextState[] {
    const states = [...this.usages.keys()].flatMap((id) => this.findStateMountedOnThisPage(id) ?? []);
    return states.filter(({ isRemovedWithPage }) => isRemovedWithPage);
  }

  /**
   * Returns the state with this id from this page, or else from the latest page that has one. If there is none, creates
   * the states of all nodes that aren't drawn yet, such as rows below the screen, and searches again.
   */
  findOrCreateDeclaredState(id: Id): ContextState | undefined {
    const existing = this.findStateUsableOnThisPage(id);
    if (existing) return existing;
    this.createStatesOfUndrawnNodes();
    return this.findStateUsableOnThisPage(id);
  }

  /** Returns all states that this page can use. First creates the states of nodes that aren't drawn yet. */
  listStatesCreatingMissing(): ContextState[] {
    this.createStatesOfUndrawnNodes();
    return [...this.usages.keys()].flatMap((id) => this.findStateUsableOnThisPage(id) ?? []);
  }

  /**
   * Registers a function that creates states. The function is called once, when a state is needed that may not exist
   * yet. Returns a function that removes the registration.
   */
  addCreatorOfMissingStates(createStates: () => void): () => void {
    this.missingStateCreators.add(createStates);
    return () => void this.missingStateCreators.delete(createStates);
  }

  /**
   * Returns the state for a node that is being rendered. All nodes of a page with the same context id share one state.
   */
  takeOverOrCreateStateForNode(context: NodeContext): ContextState {
    const existingState = this.findGlobalOrMountedStateFor(context);
    if (!existingState) return this.getOrCreateStateAndApplyStartValues(context);
    // Reserve this state for the new node. When the old node is unmounted, `endUsage` then knows that the new node's
    // start values may be applied.
    this.reservedStates.add(existingState);
    return existingState;
  }

  /**
   * Returns a state that no mounted node uses yet. Several nodes with the same id may be rendered before the first of
   * them is mounted, so the state is created for the first node and then found by the others.
   */
  private getOrCreateStateAndApplyStartValues(context: NodeContext): ContextState {
    const state = this.preparedStates.get(context.id) ?? this.createState(context);
    // Apply the start values now, because the node already needs them for its first render.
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
    if (state.isRemovedWithPage) this.markStateEndedAndRememberInput(state);
    // If a new node takes over this state, apply the new node's start values, even if they equal those of the old node.
    // Otherwise, the new node would show what the shopper changed in the old one. Example: a list row is reused for the
    // next product.
    const isTakenOverByNewNode = this.reservedStates.has(state);
    if (isTakenOverByNewNode) state.treatNextStartValuesAsNew();
    this.removeUsageUnlessLastOfGlobalState(usage);
  }

  /**
   * Called when a control is mounted again. If a state that `edit` had changed was removed in the meantime, restores
   * the values that `edit` had set in this state.
   */
  restoreRemovedEntriesUnlessChangedSince(edit: Edit): void {
    const entries = this.removedEntriesByEdit.get(edit);
    if (!entries) return;
    this.removedEntriesByEdit.delete(edit);
    // The nodes around the control are mounted after the control, and may declare new values. So wait for these nodes,
    // and then restore an old value only if there is no new one.
    queueMicrotask(() => {
      for (const entry of entries) this.findStateMountedOnThisPage(entry.id)?.restoreUnlessRedeclaredOrEdited(entry);
    });
  }

  /**
   * Allows the next page to replace all current values, even those of global states. Called when the current values
   * come from a stored copy of a page, which may be outdated.
   */
  letNextPageResetStates(): void {
    for (const id of this.usages.keys()) this.findStateUsableOnThisPage(id)?.letNextNodeResetValues();
  }

  /** Removes all states after a sign-out, so that the next account doesn't see any values of the previous one. */
  forgetAllStates(): void {
    this.usages.clear();
    this.preparedStates.clear();
  }

  /**
   * Returns the global state with the node's id. If there is none, returns the state that mounted nodes on this page
   * already use for this id.
   */
  private findGlobalOrMountedStateFor({ id, keepState }: NodeContext): ContextState | undefined {
    const state = this.findStateUsableOnThisPage(id);
    if (!state?.isKeptBetweenPages) return this.findStateMountedOnThisPage(id);
    // If the id belongs to a global state, the new node must declare its state as global, too.
    if (!keepState) throw new Error(globalStateMessage(id));
    return state;
  }

  /** Returns the state with this id from this page, or else from the latest page that has one. */
  private findStateUsableOnThisPage(id: Id): ContextState | undefined {
    const stateOfThisPage = this.findStateMountedOnThisPage(id) ?? this.preparedStates.get(id);
    if (stateOfThisPage) return stateOfThisPage;
    // If this page had its own state with this id and that state was removed, don't use a local state of another page
    // instead. Only global states are shared between pages.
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
    // Keep the last usage of a global state, even if its node is gone: pages find the state through `this.usages`.
    if (state.isKeptBetweenPages && !otherUsages.some((other) => other.state === state)) return;
    if (otherUsages.length > 0) this.usages.set(state.id, otherUsages);
    else this.usages.delete(state.id);
  }

  private markStateEndedAndRememberInput({ id, entriesSetByUserOrObservers }: ContextState): void {
    // Remember the id, so that a late action of this page doesn't change the state of another page that has the same
    // id.
    this.endedIds.add(id);
    // Remember the entries that controls have set. `restoreRemovedEntriesUnlessChangedSince` restores them when the
    // controls are mounted again, for example when a tray reopens.
    for (const entry of entriesSetByUserOrObservers.filter(({ edit }) => edit.isInputValue)) {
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

  /** Restores the values of this state that the shopper had set before the page or the app was closed. */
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
