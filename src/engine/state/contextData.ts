import type { NodeContext } from '../nodes/node';
import { type Listener, Listeners } from './listeners';
import { tokenFamily } from './tokens';

/** How long a state waits for the node that it was made for to come on screen, in milliseconds. */
const patience = 10_000;

/**
 * The states of the whole app by their ids. A node prepares its state while it is built and enters it once it is on
 * screen. A state goes with its last node, unless it is global.
 */
export class ContextDataStore {
  private readonly standing = new Map<string, ContextState>();
  private readonly prepared = new Map<string, ContextState>();
  private readonly uses = new WeakMap<ContextState, Use>();

  find(id: string): ContextState | undefined {
    return this.standing.get(id) ?? this.prepared.get(id);
  }

  /** The states of all nodes on screen, and the global ones. */
  all(): ContextState[] {
    return [...this.standing.values()];
  }

  /**
   * The state that stands under the context's id, else a new one with the context's values.
   * Nothing comes of it when the node is never shown.
   */
  prepare(context: NodeContext): ContextState {
    const found = this.find(context.id);
    if (found?.isGlobal && !context.keepState) throw new Error(globalStays(context.id));
    if (found) return found;
    const state = new ContextState(context);
    state.setAll(startValues(context));
    this.prepared.set(context.id, state);
    setTimeout(() => this.forget(state), patience);
    return state;
  }

  /**
   * The node is on screen. When another node made the state, this one's values take the place of what it holds, and
   * what it held returns when this node goes. The result ends the use.
   */
  enter(context: NodeContext, state: ContextState): () => void {
    this.forget(state);
    this.standing.set(state.id, state);
    const use = this.uses.get(state) ?? { nodes: 0, takeovers: [] };
    this.uses.set(state, use);
    use.nodes++;
    const takesOver = state.madeFrom !== context && !state.isGlobal && context.contextData.length > 0;
    const takeover = takesOver ? { found: state.values() } : undefined;
    if (takeover) {
      use.takeovers.push(takeover);
      state.setAll(startValues(context));
    }
    let left = false;
    return () => {
      if (left) return;
      left = true;
      this.leave(state, use, takeover);
    };
  }

  /** The shopper has signed out: what their pages held is found by no other page. */
  clear(): void {
    this.standing.clear();
    this.prepared.clear();
  }

  private leave(state: ContextState, use: Use, takeover: Takeover | undefined): void {
    use.nodes--;
    const place = takeover ? use.takeovers.indexOf(takeover) : -1;
    if (place >= 0) use.takeovers.splice(place, 1);
    if (use.nodes === 0) {
      if (!state.isGlobal && this.standing.get(state.id) === state) this.standing.delete(state.id);
    } else if (takeover) {
      // Only the latest node gives back what it found. One that goes earlier leaves that to the node after it.
      const next = use.takeovers[place];
      if (next) next.found = takeover.found;
      else state.setAll(takeover.found);
    }
  }

  private forget(state: ContextState): void {
    if (this.prepared.get(state.id) === state) this.prepared.delete(state.id);
  }
}

/**
 * The values that nodes with the same context id share. A path is just the name of an entry.
 * A change costs what the listeners of its own path cost, however many nodes follow the state.
 */
export class ContextState {
  private readonly entries = new Map<string, unknown>();
  private readonly listeners = new Map<string, Listeners>();
  private readonly listenersToAll = new Listeners();
  /** Paths that were written in silence; their listeners hear of it with the next change. */
  private readonly untold = new Set<string>();

  /** `madeFrom` is the context of the node that brought the state into being. */
  constructor(readonly madeFrom: NodeContext) {}

  get id(): string {
    return this.madeFrom.id;
  }

  get isGlobal(): boolean {
    return this.madeFrom.keepState;
  }

  has(path: string): boolean {
    return this.entries.has(path);
  }

  /** undefined: there is no such entry; null: it holds nothing. */
  get(path: string): unknown {
    return this.entries.get(path);
  }

  /** The entries as they are now; later changes don't reach the copy. */
  values(): ReadonlyMap<string, unknown> {
    return new Map(this.entries);
  }

  set(path: string, value: unknown): void {
    this.setAll([[path, value]]);
  }

  /** Several entries at once. Those who listen to the whole state are told once. */
  setAll(entries: Iterable<readonly [path: string, value: unknown]>): void {
    const changed = new Set<string>();
    for (const [path, value] of entries) {
      if (this.has(path) && Object.is(this.get(path), value ?? null)) continue;
      this.entries.set(path, value ?? null);
      changed.add(path);
    }
    if (changed.size === 0) return;
    for (const path of this.untold) changed.add(path);
    this.untold.clear();
    for (const path of changed) this.listeners.get(path)?.tell();
    this.listenersToAll.tell();
  }

  /** Keeps what is being typed: conditions see it, but nobody is told. */
  write(path: string, value: unknown): void {
    this.entries.set(path, value ?? null);
    this.untold.add(path);
  }

  subscribe(path: string, listener: Listener): () => void {
    const listeners = this.listeners.get(path) ?? new Listeners();
    this.listeners.set(path, listeners);
    const end = listeners.add(listener);
    return () => {
      end();
      if (listeners.areNone && this.listeners.get(path) === listeners) this.listeners.delete(path);
    };
  }

  subscribeAll(listener: Listener): () => void {
    return this.listenersToAll.add(listener);
  }
}

/** How many nodes use a state, and those among them that put their own values into it, in order. */
interface Use {
  nodes: number;
  readonly takeovers: Takeover[];
}

interface Takeover {
  found: ReadonlyMap<string, unknown>;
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

function globalStays(id: string): string {
  return `It's not allowed replace the global state with local during application lifecycle. Make sure that contextData with id ${id} is global in whole lifecycle or clear it before set again. The global state is set by the flag keepState`;
}
