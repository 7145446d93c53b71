import { equal } from '../../records/values';
import type { NodeContext } from '../nodes/node';
import { type Listener, Listeners } from './listeners';
import { tokenFamily } from './tokens';

/** How long a state waits for the node that it was made for to come on screen, in milliseconds. */
const patience = 10_000;

type Id = NodeContext['id'];

/** A page's nodes on screen that share a state. */
interface Use {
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
  /** States on screen for which another node is being drawn. */
  private readonly expected = new WeakSet<ContextState>();

  /** `shown` is what all pages have on screen, the latest page last. */
  constructor(private readonly shown = new Map<Id, readonly Use[]>()) {}

  /** The same states, as another page sees them. */
  forPage(): ContextDataStore {
    return new ContextDataStore(this.shown);
  }

  /** The page's own state, else the one that the latest page has under this id. */
  find(id: Id): ContextState | undefined {
    return this.own(id) ?? this.prepared.get(id) ?? this.others(id).at(-1)?.state;
  }

  /** The states of all nodes on screen, and the global ones. */
  all(): ContextState[] {
    return [...this.shown.keys()].flatMap((id) => this.find(id) ?? []);
  }

  /** The state that this page's nodes with the context's id share. Nothing comes of it when they are never shown. */
  prepare(context: NodeContext): ContextState {
    const { id, keepState } = context;
    const found = this.find(id);
    if (found?.isGlobal && !keepState) throw new Error(globalStays(id));
    if (found && (found.isGlobal || found === this.own(id))) {
      this.expected.add(found);
      return found;
    }
    const state = this.prepared.get(id) ?? new ContextState(context, found);
    if (state !== found) {
      this.prepared.set(id, state);
      setTimeout(() => this.forget(state), patience);
    }
    state.start(context);
    return state;
  }

  /** A node with the state is on screen. The result ends the use. */
  enter(state: ContextState): () => void {
    this.forget(state);
    this.expected.delete(state);
    const uses = this.usesOf(state.id);
    const known = uses.find((use) => use.page === this && use.state === state);
    const use = known ?? { page: this, state, nodes: 0 };
    if (!known) this.shown.set(state.id, [...uses, use]);
    use.nodes++;
    let left = false;
    return () => {
      if (left) return;
      left = true;
      use.nodes--;
      if (use.nodes === 0) this.end(use);
    };
  }

  /** The shopper has signed out: what their pages held is found by no other page. */
  clear(): void {
    this.shown.clear();
    this.prepared.clear();
  }

  private own(id: Id): ContextState | undefined {
    return this.usesOf(id).find(({ page }) => page === this)?.state;
  }

  private others(id: Id): readonly Use[] {
    return this.gone.has(id) ? this.usesOf(id).filter(({ state }) => state.isGlobal) : this.usesOf(id);
  }

  private usesOf(id: Id): readonly Use[] {
    return this.shown.get(id) ?? [];
  }

  private end(use: Use): void {
    // Whoever takes the last node's place in this moment begins anew.
    if (this.expected.has(use.state)) use.state.forgetStart();
    if (use.state.isOwn) this.gone.add(use.state.id);
    const { id, isGlobal } = use.state;
    const others = this.usesOf(id).filter((other) => other !== use);
    if (isGlobal && !others.some(({ state }) => state === use.state)) return;
    if (others.length > 0) this.shown.set(id, others);
    else this.shown.delete(id);
  }

  private forget(state: ContextState): void {
    if (this.prepared.get(state.id) === state) this.prepared.delete(state.id);
  }
}

/** Entries, and those who see them. */
interface Held {
  readonly entries: Map<string, unknown>;
  /** Paths that were written in silence; their listeners hear of it with the next change. */
  readonly untold: Set<string>;
  readonly seenBy: Set<ContextState>;
}

/**
 * The values that a page's nodes with the same context id share. A path is just the name of an entry.
 * A change costs what the listeners of its own path cost, however many nodes follow the state.
 */
export class ContextState {
  private held: Held;
  /** The contexts whose start values are in here, and the latest of these values. */
  private readonly started = new WeakSet<NodeContext>();
  private readonly declared = new Map<string, unknown>();
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners();

  /**
   * `madeFrom` is the context of the node that brought the state into being. `below` is what another page has under the
   * same id: this page sees and changes that, until it declares values of its own.
   */
  constructor(
    private readonly madeFrom: NodeContext,
    private below?: ContextState,
  ) {
    this.held = below?.held ?? { entries: new Map(), untold: new Set(), seenBy: new Set() };
  }

  get id(): Id {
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
   * A node brings its start values. They count where they are new to the state: what has been declared before changes
   * nothing, whatever the shopper has made of it since. The result is for a node that goes or gets another context.
   */
  start(context: NodeContext): () => void {
    const isLate = this.isGlobal && context !== this.madeFrom;
    if (!isLate && !this.started.has(context)) {
      this.started.add(context);
      const news = startValues(context).filter(([path, value]) => !equal(this.declared.get(path), value));
      if (this.below && news.length > 0) this.part();
      for (const [path, value] of news) this.declared.set(path, value);
      this.setAll(news);
    }
    return () => void this.started.delete(context);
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
    return this.held.entries.get(path);
  }

  /** The entries as they are now; later changes don't reach the copy. */
  values(): ReadonlyMap<string, unknown> {
    return new Map(this.held.entries);
  }

  set(path: string, value: unknown): void {
    this.setAll([[path, value]]);
  }

  /** Several entries at once. Those who listen to the whole state are told once. */
  setAll(values: Iterable<readonly [path: string, value: unknown]>): void {
    const { entries, untold, seenBy } = this.held;
    const changed = new Set<string>();
    for (const [path, value] of values) {
      if (entries.has(path) && Object.is(entries.get(path), value ?? null)) continue;
      entries.set(path, value ?? null);
      changed.add(path);
    }
    if (changed.size === 0) return;
    for (const path of untold) changed.add(path);
    untold.clear();
    for (const state of [...seenBy]) state.tell(changed);
  }

  /** Keeps what is being typed: conditions see it, but nobody is told. */
  write(path: string, value: unknown): void {
    this.held.entries.set(path, value ?? null);
    this.held.untold.add(path);
  }

  subscribe(path: string, listener: Listener): () => void {
    const listeners = this.listeners.get(path) ?? new Listeners();
    this.listeners.set(path, listeners);
    return this.listen(listeners, listener, () => {
      if (listeners.areNone && this.listeners.get(path) === listeners) this.listeners.delete(path);
    });
  }

  subscribeAll(listener: Listener): () => void {
    return this.listen(this.listenersToAll, listener);
  }

  private listen(listeners: Listeners, listener: Listener, end?: () => void): () => void {
    this.held.seenBy.add(this);
    const stop = listeners.add(listener);
    return () => {
      stop();
      end?.();
      if (this.listeners.size === 0 && this.listenersToAll.areNone) this.held.seenBy.delete(this);
    };
  }

  private tell(changed: ReadonlySet<string>): void {
    for (const path of changed) this.listeners.get(path)?.tell();
    this.listenersToAll.tell();
  }

  private part(): void {
    const { entries, untold, seenBy } = this.held;
    seenBy.delete(this);
    this.held = { entries: new Map(entries), untold: new Set(untold), seenBy: new Set([this]) };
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

function globalStays(id: Id): string {
  return `It's not allowed replace the global state with local during application lifecycle. Make sure that contextData with id ${id} is global in whole lifecycle or clear it before set again. The global state is set by the flag keepState`;
}
