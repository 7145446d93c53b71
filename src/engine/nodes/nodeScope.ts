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
import { getNodeKey, type NodeDefinition, type StateObserver } from './node';
import type { StoredTemplate } from './templates';

/** An error in a page document. */
export interface Problem {
  readonly type: string | undefined;
  /** The key of the node with the error, if it has one. */
  readonly key?: string | undefined;
  readonly error: unknown;
}

/**
 * Describes a problem, as in `button "pay", onTap: Expected an object, found a string.` The text never contains what
 * the shopper typed.
 */
export function formatProblem({ type = 'a node without a type', key, error }: Problem): string {
  const name = key ? `${type} "${key}"` : type;
  const property = error instanceof ReadError && error.path ? `, ${error.path}` : '';
  return `${name}${property}: ${error instanceof Error ? error.message : error}`;
}

/** Stores which problems each page has already reported. */
const reportedFaults = new WeakMap<NodeScope['report'], Set<string>>();

/**
 * Reports an error in a part of a document once for each page, even if the part is drawn again or the backend sends it
 * again.
 */
export function reportFaultOnce(
  { report }: Pick<NodeScope, 'report'>,
  part: Partial<Pick<NodeDefinition, 'type' | 'key' | 'scrollKey'>>,
  error: unknown,
): void {
  const { type } = part;
  const key = getNodeKey(part);
  const alreadyReported = reportedFaults.get(report) ?? new Set();
  reportedFaults.set(report, alreadyReported);
  // If a property is invalid, only its name counts and not the error message. So a property with several errors is
  // reported only once.
  const invalidProperty = error instanceof ReadError && error.path;
  const fault = JSON.stringify([type, key, invalidProperty || String(error)]);
  if (alreadyReported.has(fault)) return;
  alreadyReported.add(fault);
  report({ type, key, error });
}

/** The page or tray that a component is in, with everything that the component needs from it. */
export interface NodeScope {
  readonly components: ComponentRegistry<DrawnComponent>;
  readonly states: ContextDataStore;
  /** Tells whether a value in a document is newer than the shopper's latest edit. */
  readonly timeline: Timeline;
  readonly templates: readonly StoredTemplate[];
  /** The values that the shopper has entered on the page. Every request of the page includes these values. */
  readonly inputValues: RequestValues;
  readonly form: PageForm;
  readonly memory: ComponentMemory;
  readonly outbox: PageOutbox;
  /**
   * Runs an action. The promise resolves when the app has run the action, without waiting for the backend's response.
   */
  run(action: ActionDefinition, event: ActionEvent): Promise<void> | undefined;
  /**
   * Runs the state's observers whenever the state changes. A page update can replace the observers, so `observers` is
   * called each time. Returns a function that stops the observation.
   */
  observe(state: ContextState, observers: () => readonly StateObserver[]): () => void;
  /** Opens an overlay over the page. Components that show their own children in an overlay use `useOverlay` instead. */
  showOverlay(overlay: Overlay): Layer;
  readonly layer: Layer;
  /**
   * Registers nodes that are shown over the page but aren't in its document, such as the content of an alert. From then
   * on, partial updates of the page also update these nodes. Call `end` when the nodes are removed.
   */
  createContentUpdatedWithPage(body: readonly unknown[]): { readonly content: ShownPage['content']; end(): void };
  /** Opens a page over this one. The document of the new page is a part of this page's document. */
  openPage(document: JsonMap, overlay: OpenedPage): void;
  report(problem: Problem): void;
}

/** An overlay that shows a page on top of the current page. */
export interface OpenedPage extends Pick<Overlay, 'id' | 'onClose'> {
  view(page: ShownPage): ReactNode;
}

/** Everything that is needed to draw a page. */
export interface ShownPage {
  readonly scope: NodeScope;
  readonly content: {
    readonly current: () => Content;
    readonly subscribe: (listener: Listener) => () => void;
  };
  /** How far the shopper had scrolled the page before the browser unloaded the app, in pixels. */
  readonly restoredScrollTop?: number | undefined;
  /** Called when the shopper pulls the page down to reload it. */
  readonly refresh: () => void;
  /**
   * Called when the shopper comes near the end of a page that loads in parts. If loading the next part fails, `retry`
   * is called as soon as the network seems to be back.
   */
  readonly loadNextPart: (retry: () => void) => Promise<{ readonly willBeRetried: boolean }>;
}

/** Creates the scope for the components in a dialog or tray above the page. */
export function createScopeForLayer(scope: NodeScope, layer: Layer, memory = new ComponentMemory()): NodeScope {
  return { ...scope, layer, memory, run: (action, event) => scope.run(action, { layer, ...event }) };
}

export const NodeScopeContext = createContext<NodeScope | undefined>(undefined);
