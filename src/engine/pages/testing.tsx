import { type ReactNode, useMemo } from 'react';
import type { JsonMap } from '../../records/codecs';
import { record } from '../../records/record';
import type { ActionCall } from '../actions/actionCall';
import { CallQueue } from '../actions/callQueue';
import { PageOutbox } from '../actions/pageOutbox';
import { action } from '../actions/records';
import { RequestValues } from '../actions/requestValues';
import { type ActionResult, emptyResult } from '../actions/response';
import { component } from '../nodes/component';
import { ComponentMemory } from '../nodes/componentMemory';
import { ComponentRegistry, type DrawnComponent } from '../nodes/componentRegistry';
import { bound } from '../nodes/fields';
import { NodeList } from '../nodes/NodeView';
import { header } from '../nodes/node';
import { type NodeScope, NodeScopeContext } from '../nodes/nodeScope';
import { standaloneLayer } from '../overlays/testing';
import { ContextDataStore } from '../state/contextDataStore';
import { Timeline } from '../state/timeline';
import { PageController, type PageOptions } from './PageController';
import { Page } from './PageView';
import css from './PageView.module.css';
import { PageForm } from './pageForm';
import { readPageOrSingleNode } from './pageScaffold';

const Box = record('Box', {
  ...header,
  height: bound.real(40),
  text: bound.text(),
  children: bound.nodes([]),
});

export function box(key: string, height = 40, more: Readonly<Record<string, unknown>> = {}) {
  return { type: 'box', key, parameters: { height, ...more } };
}

/** How often each box was drawn, by the key of its node. */
export const draws = new Map<string, number>();

/**
 * Creates the few components that tests of pages need: boxes that contain texts and other boxes, an input, and a
 * button.
 */
export function boxes(): ComponentRegistry<DrawnComponent> {
  const box = component(Box, ({ height, text, children }, self) => {
    const key = self.root['data-testid'] ?? '';
    draws.set(key, (draws.get(key) ?? 0) + 1);
    return (
      <div {...self.root} style={{ minHeight: height }}>
        {text}
        <NodeList nodes={children} />
      </div>
    );
  });
  const input = component(record('Field', header), (_, self) => <input {...self.root} />);
  const button = component(record('Button', { ...header, onTap: action() }), ({ onTap }, self) => (
    <button type="button" {...self.root} onClick={() => onTap?.()}>
      {self.root['data-testid']}
    </button>
  ));
  return new ComponentRegistry<DrawnComponent>().add({ box, input, button });
}

/** Creates a scope for nodes that are drawn without a page. */
export function createStandaloneScope(parts: Pick<NodeScope, 'components'> & Partial<NodeScope>): NodeScope {
  return {
    states: new ContextDataStore(),
    timeline: new Timeline(),
    templates: [],
    inputValues: new RequestValues(),
    form: new PageForm(),
    memory: new ComponentMemory(),
    outbox: new PageOutbox(
      new CallQueue(
        async () => [],
        () => {},
      ),
    ),
    run: () => undefined,
    observe: () => () => {},
    showOverlay: () => standaloneLayer,
    layer: standaloneLayer,
    createContentUpdatedWithPage() {
      throw new Error('Only a page can update the content above it.');
    },
    openPage() {
      throw new Error('Only a page can open another page.');
    },
    report: () => {},
    ...parts,
  };
}

/** Draws a page document without a controller, at the full height of the screen. */
export function StandalonePage({ document, scope }: { document: JsonMap; scope: NodeScope }): ReactNode {
  const page = useMemo(
    () => readPageOrSingleNode(document, (error) => scope.report({ type: 'page', error })),
    [document, scope],
  );
  return (
    <NodeScopeContext value={scope}>
      <div className={css.screen}>
        <Page page={page} />
      </div>
    </NodeScopeContext>
  );
}

/** Opens a page. Its requests stay unanswered until the test calls `answer`. */
export function openPage(options: Partial<PageOptions> = {}) {
  const waiting: { call: ActionCall; resolve: (result: ActionResult) => void }[] = [];
  const problems: unknown[] = [];
  const followed: [ActionResult, ActionCall][] = [];
  const execute = (calls: readonly ActionCall[]) =>
    Promise.all(calls.map((call) => new Promise<ActionResult>((resolve) => waiting.push({ call, resolve }))));
  const queue = new CallQueue(execute, (error) => problems.push(error));
  const page = new PageController({
    id: 'page',
    path: '/',
    parameters: {},
    components: boxes(),
    states: new ContextDataStore(),
    templates: [],
    queue,
    showOverlay: () => standaloneLayer,
    layer: standaloneLayer,
    report: ({ error }) => void problems.push(error),
    applyResultBeyondPage: async (result, call) => void followed.push([result, call]),
    createErrorPage: () => ({ body: [box('sorry')] }),
    showAlert: () => {},
    loadPlaceholder: async () => undefined,
    measure: () => () => {},
    ...options,
  });
  page.startLoading();
  return {
    page,
    queue,
    problems,
    /** The responses that were passed to `applyResultBeyondPage`, each with its request. */
    followed,
    /** The URLs and parameters of the unanswered requests. */
    sent: () => waiting.map(({ call: { url, parameters } }) => [url, parameters] as const),
    /** Answers the oldest request to this URL, and returns its parameters. */
    async answer(url: string, result: Partial<ActionResult>) {
      // If a tap sends postponed changes first, its own request follows one microtask later.
      await undefined;
      const place = waiting.findIndex(({ call }) => call.url === url);
      const [asked] = place < 0 ? [] : waiting.splice(place, 1);
      if (!asked) throw new Error(`Nobody has called ${url}.`);
      asked.resolve({ ...emptyResult, ...result });
      for (let turn = 0; turn < 10; turn++) await undefined;
      return asked.call.parameters;
    },
  };
}

/** Simulates a finger that moves down on an element. */
export function pullDown(target: HTMLElement, distance: number): void {
  const touch = (type: string, clientY: number) => {
    const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target, clientX: 50, clientY })];
    target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  touch('touchstart', 100);
  for (let moved = 10; moved <= distance; moved += 10) touch('touchmove', 100 + moved);
  touch('touchend', 100 + distance);
}
