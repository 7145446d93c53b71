import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { ThemeScope } from '../design/ThemeScope';
import { getBuiltInTheme } from '../design/theme';
import type { ActionEvent } from '../engine/actions/actionEvent';
import { ActionDefinition } from '../engine/actions/records';
import type { RequestValues } from '../engine/actions/requestValues';
import { NodeList } from '../engine/nodes/NodeView';
import { NodeDefinition } from '../engine/nodes/node';
import { type NodeScope, NodeScopeContext, type Problem } from '../engine/nodes/nodeScope';
import type { StoredTemplate } from '../engine/nodes/templates';
import { TestOverlays } from '../engine/overlays/testing';
import type { PageOptions } from '../engine/pages/PageController';
import { PageHost } from '../engine/pages/PageHost';
import { createStandaloneScope, openPage, StandalonePage } from '../engine/pages/testing';
import { ContextDataStore } from '../engine/state/contextDataStore';
import type { JsonMap } from '../records/codecs';
import { createRegistryWithFirstPageLoaded } from './registry';

export interface Drawn<C = readonly unknown[]> {
  /** The element around the drawn nodes. */
  readonly element: HTMLElement;
  readonly states: ContextDataStore;
  readonly inputValues: RequestValues;
  /** The errors that were reported. */
  readonly problems: readonly Problem[];
  /** The actions that ran. */
  readonly runs: readonly { readonly action: ActionDefinition; readonly event: ActionEvent }[];
  find(testId: string): HTMLElement;
  redraw(content: C): void;
  remove(): void;
}

interface Options {
  readonly mode?: 'light' | 'dark';
  readonly width?: number;
  readonly direction?: 'ltr' | 'rtl';
  readonly templates?: readonly StoredTemplate[];
}

/** All component types. Their code is loaded before the first test, because tests don't wait for it as pages do. */
export const components = createRegistryWithFirstPageLoaded();
await Promise.allSettled(components.types.map((type) => components.loadIfNotLoaded(type)?.loaded));

/** Draws nodes of a page document for a browser test. Actions don't run, but are recorded in `runs`. */
export function drawNodes(nodes: readonly unknown[], options?: Options): Drawn {
  const view = (documents: readonly unknown[]) => (
    <NodeList nodes={documents.map((document) => NodeDefinition.read(document))} />
  );
  return draw(nodes, view, options);
}

/** Draws a whole page document for a browser test. The page is as high as the screen. */
export function drawPage(page: unknown, options?: Options): Drawn<unknown> {
  return draw(page, (document, scope) => <StandalonePage document={document as JsonMap} scope={scope} />, options);
}

function draw<C>(
  first: C,
  view: (content: C, scope: NodeScope) => ReactNode,
  { mode = 'light', width = 390, direction = 'ltr', templates = [] }: Options = {},
): Drawn<C> {
  const element = document.createElement('div');
  element.style.width = `${width}px`;
  element.dir = direction;
  document.body.append(element);
  const problems: Problem[] = [];
  const runs: { action: ActionDefinition; event: ActionEvent }[] = [];
  const states = new ContextDataStore();
  const { showOverlay, PageWithOverlays } = new TestOverlays();
  const scope = createStandaloneScope({
    showOverlay,
    components,
    states,
    templates,
    run: (action, event) => void runs.push({ action, event }),
    report: (problem) => void problems.push(problem),
  });
  // Nodes already report their errors to the scope, so React doesn't need to log them.
  const root: Root = createRoot(element, { onCaughtError() {} });
  const redraw = (content: C) =>
    flushSync(() =>
      root.render(
        <ThemeScope theme={getBuiltInTheme('pavov1', mode)}>
          <NodeScopeContext value={scope}>
            <PageWithOverlays>{view(content, scope)}</PageWithOverlays>
          </NodeScopeContext>
        </ThemeScope>,
      ),
    );
  redraw(first);
  return {
    element,
    states,
    inputValues: scope.inputValues,
    problems,
    runs,
    redraw,
    find(testId) {
      const found = element.querySelector<HTMLElement>(`[data-testid="${CSS.escape(testId)}"]`);
      if (!found) throw new Error(`Nothing is drawn under the name "${testId}".`);
      return found;
    },
    remove() {
      root.unmount();
      element.remove();
    },
  };
}

export type Opened = ReturnType<typeof openOnScreen>;

/** Opens a page as in the app, with working actions and trays. Its requests wait until the test answers them. */
export function openOnScreen(options: Partial<Pick<PageOptions, 'components' | 'templates'>> = {}) {
  const { showOverlay, closeAll: closeTrays, PageWithOverlays } = new TestOverlays();
  const host = openPage({ components, showOverlay, ...options });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(
    <ThemeScope theme={getBuiltInTheme()}>
      <PageWithOverlays>
        <PageHost controller={host.page} />
      </PageWithOverlays>
    </ThemeScope>,
  );
  return {
    host,
    element,
    closeTrays,
    run: (action: object) => host.page.scope.run(ActionDefinition.read(action), {}),
    close() {
      host.page.sendChangesAndClose();
      root.unmount();
      element.remove();
    },
  };
}
