import { createContext, type ReactNode } from 'react';
import type { JsonMap } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import type { ActionEvent } from '../actions/actionEvent';
import type { PageOutbox } from '../actions/pageOutbox';
import type { ActionDefinition } from '../actions/records';
import type { RequestValues } from '../actions/requestValues';
import type { Layer, Overlay } from '../overlays/layer';
import type { PageForm } from '../pages/pageForm';
import type { Content } from '../pages/pageScaffold';
import type { ContextDataStore } from '../state/contextDataStore';
import type { ContextState } from '../state/contextState';
import type { Listener } from '../state/listeners';
import type { Timeline } from '../state/timeline';
import { ComponentMemory } from './componentMemory';
import type { ComponentRegistry, DrawnComponent } from './componentRegistry';
import { keyText, type NodeDefinition, type StateObserver } from './node';
import type { StoredTemplate } from './templates';

/** A fault in a document. */
export interface Problem {
  readonly type: string | undefined;
  /** The node's own key, where it has one. */
  readonly key?: string | undefined;
  readonly error: unknown;
}

/** `button "pay", onTap: Expected an object, found a string.` It never tells what the shopper typed. */
export function formatProblem({ type = 'a node without a type', key, error }: Problem): string {
  const name = key ? `${type} "${key}"` : type;
  const place = error instanceof ReadError && error.path ? `, ${error.path}` : '';
  return `${name}${place}: ${error instanceof Error ? error.message : error}`;
}

/** What each page has told so far. */
const reportedFaults = new WeakMap<NodeScope['report'], Set<string>>();

/**
 * Tells what is wrong with a part of a document: once for each page, however often it is read and drawn, and however often
 * the backend sends it anew.
 */
export function reportFaultOnce(
  { report }: Pick<NodeScope, 'report'>,
  part: Partial<Pick<NodeDefinition, 'type' | 'key' | 'scrollKey'>>,
  error: unknown,
): void {
  const { type } = part;
  const key = keyText(part);
  const known = reportedFaults.get(report) ?? new Set();
  reportedFaults.set(report, known);
  const name = JSON.stringify([type, key, (error instanceof ReadError && error.path) || String(error)]);
  if (known.has(name)) return;
  known.add(name);
  report({ type, key, error });
}

/** The page around a component, as far as components need it. */
export interface NodeScope {
  readonly components: ComponentRegistry<DrawnComponent>;
  readonly states: ContextDataStore;
  /** Knows whether what a document says is newer than what the shopper has done. */
  readonly timeline: Timeline;
  readonly templates: readonly StoredTemplate[];
  /** What the shopper entered on the page so far. Every request of the page carries it. */
  readonly inputValues: RequestValues;
  readonly form: PageForm;
  readonly memory: ComponentMemory;
  readonly outbox: PageOutbox;
  /** Ends when the app has done what the action asks of it. Nobody waits for the backend. */
  run(action: ActionDefinition, event: ActionEvent): Promise<void> | undefined;
  /** Watches a node's state for the observers that it has at the time; the result ends it. */
  observe(state: ContextState, observers: () => readonly StateObserver[]): () => void;
  /** Shows something over the page. Components that show parts of themselves there have `useOverlay`. */
  showOverlay(overlay: Overlay): Layer;
  readonly layer: Layer;
  /** Takes in nodes that lie over the page without being in its document: partial updates reach them until `end`. */
  adoptNodes(body: readonly unknown[]): { readonly content: ShownPage['content']; end(): void };
  /** Opens a page over this one. Its document has come with this page. */
  openPage(document: JsonMap, overlay: OpenedPage): void;
  report(problem: Problem): void;
}

interface OpenedPage extends Pick<Overlay, 'id' | 'onClose'> {
  view(page: ShownPage): ReactNode;
}

/** A page, as far as it is needed to show it. */
export interface ShownPage {
  readonly scope: NodeScope;
  readonly content: {
    readonly current: () => Content;
    readonly subscribe: (listener: Listener) => () => void;
  };
  /** How far the shopper had scrolled the page when the browser threw it away, in pixels. */
  readonly restoredScrollTop?: number | undefined;
  /** The shopper has pulled the page down. */
  readonly refresh: () => void;
  /** The end of the page has come into view. */
  readonly loadMore: (askAgain: () => void) => Promise<boolean>;
}

/** The page as it is for what stands over it. */
export function createScopeForLayer(scope: NodeScope, layer: Layer, memory = new ComponentMemory()): NodeScope {
  return { ...scope, layer, memory, run: (action, event) => scope.run(action, { layer, ...event }) };
}

export const NodeScopeContext = createContext<NodeScope | undefined>(undefined);
