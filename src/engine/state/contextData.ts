import type { FilledEntry } from '../nodes/filledIn';
import type { NodeContext } from '../nodes/node';
import { ContextState } from './contextState';
import { type Edit, Timeline } from './timeline';

/** How long a state waits for the node that it was made for to come on screen, in milliseconds. */
const patience = 10_000;

type Id = NodeContext['id'];

/** A page's nodes on screen that share a state. */
interface Usage {
  readonly page: ContextDataStore;
  readonly state: ContextState;
  nodes: number;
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
  private readonly gone = new Set<Id>();
  /** What controls had set in them. */
  private readonly left = new WeakMap<Edit, readonly FilledEntry[]>();
  /** States on screen for which another node is being drawn. */
  private readonly expected = new WeakSet<ContextState>();

  /**
   * `shown` is what all pages have on screen, the latest page last. `coming` makes the states of nodes that are drawn only
   * when the shopper gets there. `before` is what the shopper had set in states of the page's own before the app was gone.
   */
  constructor(
    private readonly shown = new Map<Id, readonly Usage[]>(),
    private readonly timeline = new Timeline(),
    private readonly coming = new Set<() => void>(),
    private before: readonly FilledEntry[] = [],
  ) {}

  /** The same states, as another page sees them. */
  forPage(timeline?: Timeline, before?: readonly FilledEntry[]): ContextDataStore {
    return new ContextDataStore(this.shown, timeline, this.coming, before);
  }

  /** Those that no other page sees, and that go with the page. */
  get ownStates(): readonly ContextState[] {
    const own = [...this.shown.keys()].flatMap((id) => this.own(id) ?? []);
    return own.filter(({ isOwn, isGlobal }) => isOwn && !isGlobal);
  }

  /** The page's own state, else the one that the latest page has under this id. */
  find(id: Id): ContextState | undefined {
    return this.known(id) ?? (this.createMissing() ? this.known(id) : undefined);
  }

  /** The states of all nodes that pages have, and the global ones. */
  all(): ContextState[] {
    this.createMissing();
    return [...this.shown.keys()].flatMap((id) => this.known(id) ?? []);
  }

  /** `make` enters states once somebody looks for one that isn't there. The result is for when they are there anyway. */
  onMissing(make: () => void): () => void {
    this.coming.add(make);
    return () => void this.coming.delete(make);
  }

  /** The state that this page's nodes with the context's id share. Nothing comes of it when they are never shown. */
  getOrCreate(context: NodeContext): ContextState {
    const { id, keepState } = context;
    const found = this.known(id);
    if (found?.isGlobal && !keepState) throw new Error(globalStays(id));
    if (found && (found.isGlobal || found === this.own(id))) {
      this.expected.add(found);
      return found;
    }
    const state = this.prepared.get(id) ?? new ContextState(context, found, this.timeline);
    if (state !== found) {
      this.prepared.set(id, state);
      setTimeout(() => this.forget(state), patience);
    }
    const before = this.before.filter((entry) => entry.id === id);
    if (before.length > 0) state.restoreAll(before);
    this.before = this.before.filter((entry) => entry.id !== id);
    state.applyStartValues(context);
    return state;
  }

  /** A node with the state is on screen. The result ends the use. */
  mount(state: ContextState): () => void {
    this.forget(state);
    this.expected.delete(state);
    const uses = this.usesOf(state.id);
    const known = uses.find((use) => use.page === this && use.state === state);
    const use = known ?? { page: this, state, nodes: 0 };
    if (!known) this.shown.set(state.id, [...uses, use]);
    use.nodes++;
    return () => {
      use.nodes--;
      if (use.nodes === 0) this.end(use);
    };
  }

  /** A control is on screen with what the shopper has set, maybe again: what was set beside it is there again, too. */
  restore(edit: Edit): void {
    const entries = this.left.get(edit);
    if (!entries) return;
    this.left.delete(edit);
    // By then the nodes around it have declared theirs.
    queueMicrotask(() => {
      for (const entry of entries) this.own(entry.id)?.restore(entry);
    });
  }

  /** A page that was remembered from another day gives way to the one of today. */
  markOutdated(): void {
    for (const id of this.shown.keys()) this.known(id)?.markOutdated();
  }

  /** The shopper has signed out: what their pages held is found by no other page. */
  clear(): void {
    this.shown.clear();
    this.prepared.clear();
  }

  private known(id: Id): ContextState | undefined {
    const others = this.usesOf(id).filter(({ state }) => state.isGlobal || !this.gone.has(id));
    return this.own(id) ?? this.prepared.get(id) ?? others.at(-1)?.state;
  }

  /** False when there are none. */
  private createMissing(): boolean {
    const all = [...this.coming];
    this.coming.clear();
    for (const make of all) make();
    return all.length > 0;
  }

  private own(id: Id): ContextState | undefined {
    return this.usesOf(id).find(({ page }) => page === this)?.state;
  }

  private usesOf(id: Id): readonly Usage[] {
    return this.shown.get(id) ?? [];
  }

  private end(use: Usage): void {
    if (use.state.isOwn && !use.state.isGlobal) this.keep(use.state.filledIn);
    // Whoever takes the last node's place in this moment begins anew.
    if (this.expected.has(use.state)) use.state.forgetStart();
    if (use.state.isOwn) this.gone.add(use.state.id);
    const { id, isGlobal } = use.state;
    const others = this.usesOf(id).filter((other) => other !== use);
    if (isGlobal && !others.some(({ state }) => state === use.state)) return;
    if (others.length > 0) this.shown.set(id, others);
    else this.shown.delete(id);
  }

  private keep(entries: readonly FilledEntry[]): void {
    for (const entry of entries) {
      const { edit } = entry;
      if (edit.isInputValue) this.left.set(edit, [...(this.left.get(edit) ?? []), entry]);
    }
  }

  private forget(state: ContextState): void {
    if (this.prepared.get(state.id) === state) this.prepared.delete(state.id);
  }
}

function globalStays(id: Id): string {
  return `It's not allowed replace the global state with local during application lifecycle. Make sure that contextData with id ${id} is global in whole lifecycle or clear it before set again. The global state is set by the flag keepState`;
}
