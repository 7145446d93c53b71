import type { NodeContext } from '../nodes/node';
import type { EntrySetByUser } from '../nodes/userInput';
import { ContextState } from './contextState';
import { type Edit, Timeline } from './timeline';

/** How long a state waits for the node that it was made for to come on screen, in milliseconds. */
const unusedStateLifetimeMs = 10_000;

type Id = NodeContext['id'];

/** A page's nodes on screen that share a state. */
interface Usage {
  readonly page: ContextDataStore;
  readonly state: ContextState;
  nodeCount: number;
}

/**
 * The states of the app by their ids, as one page sees them. A page that declares values works on a state of its own:
 * two products that call their states by the same name never mix, and whoever goes back finds everything as it was.
 * A node prepares its state while it is built and enters it once it is on screen. A state goes with its last node,
 * unless it is global.
 */
export class ContextDataStore {
  private readonly prepared = new Map<Id, ContextState>();
  /** The ids of states of the page's own that have gone. What other pages call so is none of its business. */
  private readonly endedIds = new Set<Id>();
  /** What controls had set in them. */
  private readonly removedEntriesByEdit = new WeakMap<Edit, readonly EntrySetByUser[]>();
  /** States on screen for which another node is being drawn. */
  private readonly reservedStates = new WeakSet<ContextState>();

  /**
   * `usages` is what all pages have on screen, the latest page last. `missingStateCreators` makes the states of nodes that are drawn only
   * when the shopper gets there. `restoredEntries` is what the shopper had set in states of the page's own before the app was gone.
   */
  constructor(
    private readonly usages = new Map<Id, readonly Usage[]>(),
    private readonly timeline = new Timeline(),
    private readonly missingStateCreators = new Set<() => void>(),
    private restoredEntries: readonly EntrySetByUser[] = [],
  ) {}

  /** The same states, as another page sees them. */
  createViewForPage(timeline?: Timeline, restoredEntries?: readonly EntrySetByUser[]): ContextDataStore {
    return new ContextDataStore(this.usages, timeline, this.missingStateCreators, restoredEntries);
  }

  /** Those that no other page sees, and that go with the page. */
  get unsharedStates(): readonly ContextState[] {
    const own = [...this.usages.keys()].flatMap((id) => this.findStateMountedOnThisPage(id) ?? []);
    return own.filter(({ hasOwnValues, isGlobal }) => hasOwnValues && !isGlobal);
  }

  /** The page's own state, else the one that the latest page has under this id. */
  findOwnOrLatestState(id: Id): ContextState | undefined {
    return this.findWithoutCreating(id) ?? (this.createMissingStates() ? this.findWithoutCreating(id) : undefined);
  }

  /** The states of all nodes that pages have, and the global ones. */
  listStatesOfAllPages(): ContextState[] {
    this.createMissingStates();
    return [...this.usages.keys()].flatMap((id) => this.findWithoutCreating(id) ?? []);
  }

  /** `createStates` enters states once somebody looks for one that isn't there. The result is for when they are there anyway. */
  createWhenMissing(createStates: () => void): () => void {
    this.missingStateCreators.add(createStates);
    return () => void this.missingStateCreators.delete(createStates);
  }

  /** The state that this page's nodes with the context's id share. Nothing comes of it when they are never shown. */
  getOrCreate(context: NodeContext): ContextState {
    const { id, keepState } = context;
    const found = this.findWithoutCreating(id);
    if (found?.isGlobal && !keepState) throw new Error(globalStateMessage(id));
    if (found && (found.isGlobal || found === this.findStateMountedOnThisPage(id))) {
      this.reservedStates.add(found);
      return found;
    }
    const state = this.prepared.get(id) ?? new ContextState(context, found, this.timeline);
    if (state !== found) {
      this.prepared.set(id, state);
      setTimeout(() => this.forgetPreparedState(state), unusedStateLifetimeMs);
    }
    const before = this.restoredEntries.filter((entry) => entry.id === id);
    if (before.length > 0) state.restoreIntoNewState(before);
    this.restoredEntries = this.restoredEntries.filter((entry) => entry.id !== id);
    state.applyStartValuesUnlessChanged(context);
    return state;
  }

  /** A node with the state is on screen. The result ends the use. */
  keepStateWhileMounted(state: ContextState): () => void {
    this.forgetPreparedState(state);
    this.reservedStates.delete(state);
    const uses = this.usagesOf(state.id);
    const known = uses.find((use) => use.page === this && use.state === state);
    const use = known ?? { page: this, state, nodeCount: 0 };
    if (!known) this.usages.set(state.id, [...uses, use]);
    use.nodeCount++;
    return () => {
      use.nodeCount--;
      if (use.nodeCount === 0) this.endUsage(use);
    };
  }

  /** A control is on screen with what the shopper has set, maybe again: what was set beside it is there again, too. */
  restoreEntriesSetWith(edit: Edit): void {
    const entries = this.removedEntriesByEdit.get(edit);
    if (!entries) return;
    this.removedEntriesByEdit.delete(edit);
    // By then the nodes around it have declared theirs.
    queueMicrotask(() => {
      for (const entry of entries) this.findStateMountedOnThisPage(entry.id)?.restoreUnlessChanged(entry);
    });
  }

  /** A page that was remembered from another day gives way to the one of today. */
  acceptNextStartValuesInAllStates(): void {
    for (const id of this.usages.keys()) this.findWithoutCreating(id)?.acceptNextStartValues();
  }

  /** The shopper has signed out: what their pages held is found by no other page. */
  clearStatesOfAllPages(): void {
    this.usages.clear();
    this.prepared.clear();
  }

  private findWithoutCreating(id: Id): ContextState | undefined {
    const others = this.usagesOf(id).filter(({ state }) => state.isGlobal || !this.endedIds.has(id));
    return this.findStateMountedOnThisPage(id) ?? this.prepared.get(id) ?? others.at(-1)?.state;
  }

  /** False when there are none. */
  private createMissingStates(): boolean {
    const all = [...this.missingStateCreators];
    this.missingStateCreators.clear();
    for (const make of all) make();
    return all.length > 0;
  }

  private findStateMountedOnThisPage(id: Id): ContextState | undefined {
    return this.usagesOf(id).find(({ page }) => page === this)?.state;
  }

  private usagesOf(id: Id): readonly Usage[] {
    return this.usages.get(id) ?? [];
  }

  private endUsage(usage: Usage): void {
    if (usage.state.hasOwnValues && !usage.state.isGlobal) this.keepEntriesSetByControls(usage.state.entriesSetByUser);
    // Whoever takes the last node's place in this moment begins anew.
    if (this.reservedStates.has(usage.state)) usage.state.forgetDeclaredValues();
    if (usage.state.hasOwnValues) this.endedIds.add(usage.state.id);
    const { id, isGlobal } = usage.state;
    const others = this.usagesOf(id).filter((other) => other !== usage);
    if (isGlobal && !others.some(({ state }) => state === usage.state)) return;
    if (others.length > 0) this.usages.set(id, others);
    else this.usages.delete(id);
  }

  private keepEntriesSetByControls(entries: readonly EntrySetByUser[]): void {
    for (const entry of entries) {
      const { edit } = entry;
      if (edit.isInputValue)
        this.removedEntriesByEdit.set(edit, [...(this.removedEntriesByEdit.get(edit) ?? []), entry]);
    }
  }

  private forgetPreparedState(state: ContextState): void {
    if (this.prepared.get(state.id) === state) this.prepared.delete(state.id);
  }
}

function globalStateMessage(id: Id): string {
  return `It's not allowed replace the global state with local during application lifecycle. Make sure that contextData with id ${id} is global in whole lifecycle or clear it before set again. The global state is set by the flag keepState`;
}
