import { createContext, type ReactNode } from 'react';
import { ReadError } from '../../records/errors';
import type { JsonMap } from '../../records/kinds';
import type { InputValues } from '../actions/inputValues';
import type { ActionDefinition } from '../actions/records';
import type { PageForm } from '../pages/form';
import type { PageController } from '../pages/PageController';
import type { ContextDataStore, ContextState } from '../state/contextData';
import type { DrawnComponent } from './component';
import type { StateObserver } from './node';
import type { ComponentRegistry } from './registry';
import type { StoredTemplate } from './templates';

/** What a component reports when something happens on it, for the action that the document ties to it. */
export interface ActionEvent {
  /** The id of the component's own context. */
  readonly contextId?: string | undefined;
  /** What the action's operators may take as their input. */
  readonly input?: string | undefined;
  /** Texts that join the page's parameters. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
}

/** A fault in a document. */
export interface Problem {
  readonly type: string | undefined;
  /** The node's own key, where it has one. */
  readonly key?: string | undefined;
  readonly error: unknown;
}

/** `button "pay", onTap: Expected a map, found a text.` It never tells what the shopper typed. */
export function problemText({ type = 'a node without a type', key, error }: Problem): string {
  const name = key ? `${type} "${key}"` : type;
  const place = error instanceof ReadError && error.path ? `, ${error.path}` : '';
  return `${name}${place}: ${error instanceof Error ? error.message : error}`;
}

/** The page around a component, as far as components need it. */
export interface NodeScope {
  readonly components: ComponentRegistry<DrawnComponent>;
  readonly states: ContextDataStore;
  readonly templates: readonly StoredTemplate[];
  /** What the shopper entered on the page so far. Every request of the page carries it. */
  readonly inputValues: InputValues;
  readonly form: PageForm;
  run(action: ActionDefinition, event: ActionEvent): void;
  /** Watches a node's state for its observers; the result ends it. */
  observe(state: ContextState, observers: readonly StateObserver[]): () => void;
  /** Shows something over the page, until the shopper goes back or the result is called. */
  cover(overlay: { readonly view: ReactNode; readonly onClose?: () => void }): () => void;
  /** Makes a page of a document that this page has brought along, to be shown over it until it is closed. */
  openPage(document: JsonMap): { readonly page: PageController; close(): void };
  report(problem: Problem): void;
}

export const NodeScopeContext = createContext<NodeScope | undefined>(undefined);
