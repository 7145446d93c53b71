import {
  type AnyDefinition,
  chooseComponentAndReadNode,
  type DrawnComponent,
  type ViewProps,
} from '../../engine/nodes/componentRegistry';
import type { NodeDefinition } from '../../engine/nodes/node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from '../../engine/nodes/nodeScope';
import { Stateful } from '../../engine/nodes/Stateful';
import { containsValue } from '../../engine/nodes/templates';
import type { PageController } from '../../engine/pages/PageController';
import type { PageScaffold } from '../../engine/pages/pageScaffold';
import type { ContextState } from '../../engine/state/contextState';
import { cleanUpAndRunPendingEffects, RenderedComponent } from './hooks';
import { initialControlValues, prependHouseName, trayPrefix, type Values } from './shopDocuments';
import type { ShownControl } from './simulatedComponents';

/** The properties passed to a component when it is rendered: its node, and the values parsed from that node. */
interface RenderedProperties extends ViewProps {
  readonly node: NodeDefinition;
}

/** A mounted node of a page. Renders the node's component in the same way as `NodeView` does in the app. */
class RenderedNode {
  control: ShownControl | undefined;
  private properties: RenderedProperties | undefined;
  private isRenderRequested = false;
  private readonly component: RenderedComponent<ViewProps>;
  /** Provides the state that the node declares. Without a state, this wrapper is never rendered. */
  private readonly stateWrapper: RenderedComponent<Parameters<typeof Stateful>[0]>;

  constructor(
    { LiveView }: DrawnComponent,
    private readonly scope: NodeScope,
    scheduleRender: () => void,
  ) {
    const contexts = new Map([[NodeScopeContext, scope]]);
    const requestRender = () => {
      this.isRenderRequested = true;
      scheduleRender();
    };
    this.component = new RenderedComponent(LiveView as (props: ViewProps) => unknown, contexts, requestRender);
    this.stateWrapper = new RenderedComponent(Stateful, contexts, () => {});
  }

  /**
   * Renders `node` if it isn't the version that was rendered last, or if the component has requested a render. Returns
   * the rendered components, children before parents.
   */
  render(node: NodeDefinition): readonly RenderedComponent[] {
    if (node !== this.properties?.node) return this.renderNewVersion(node);
    if (!this.isRenderRequested) return [];
    this.renderAndStoreControl(this.properties);
    return [this.component];
  }

  private renderNewVersion(node: NodeDefinition): readonly RenderedComponent[] {
    const record = this.parsePropertiesAndReportErrors(node);
    this.properties = { node, record };
    const { context, stateObservers: observers } = record;
    // The component reads the state in its first render, so the wrapper that creates the state is rendered first.
    if (context) this.stateWrapper.render({ node, context, observers, children: null });
    this.renderAndStoreControl(this.properties);
    return context ? [this.component, this.stateWrapper] : [this.component];
  }

  private renderAndStoreControl(properties: RenderedProperties): void {
    this.isRenderRequested = false;
    // The simulated components return a control, and not elements for React.
    this.control = this.component.render(properties) as ShownControl;
  }

  /**
   * Cleans up in the same order as React: first the state wrapper, which is the parent, and then the component inside.
   */
  cleanUpEffects(): void {
    this.stateWrapper.cleanUpAllEffects();
    this.component.cleanUpAllEffects();
  }

  private parsePropertiesAndReportErrors(node: NodeDefinition): AnyDefinition {
    const { scope } = this;
    const report = (error: unknown) => reportFaultOnce(scope, node, error);
    return chooseComponentAndReadNode(scope.components, node, [], report).record;
  }
}

/** A node on the screen, and those of its components that were just rendered. */
interface NodeRendering {
  readonly name: string;
  readonly components: readonly RenderedComponent[];
}

/** The components that a page shows. */
export class SimulatedScreen {
  isClosed = false;
  private readonly nodes = new Map<string, RenderedNode>();
  private page: PageScaffold | undefined;
  private isRenderScheduled = false;

  constructor(
    readonly controller: PageController,
    readonly path: string,
    readonly house: string | undefined,
  ) {
    controller.content.subscribe(this.scheduleRender);
  }

  /**
   * The values that the shopper can read. The keys are the names under which the shop stores these values. If the page
   * and its tray show different values for the same control, the shopper can't know which value is right. Such a
   * control is left out.
   */
  get unambiguousVisibleValues(): Values {
    const isSameInTray = (name: string) =>
      !this.hasControl(name, trayPrefix) || this.readControl(name, trayPrefix) === this.readControl(name, '');
    const names = Object.keys(initialControlValues).filter((name) => this.hasControl(name, '') && isSameInTray(name));
    return Object.fromEntries(names.map((name) => [prependHouseName(name, this.house), this.readControl(name, '')]));
  }

  get cartState(): ContextState | undefined {
    return this.controller.scope.states.findOrCreateDeclaredState('cart');
  }

  get isTrayOpen(): boolean {
    return this.nodes.has(`${trayPrefix}order`);
  }

  /**
   * The prefix in the names of all controls that the shopper can use. An open tray covers the page, so the shopper can
   * then use only the controls in the tray.
   */
  get prefixOfOpenTray(): string {
    return this.isTrayOpen ? trayPrefix : '';
  }

  hasControl(controlName: string, namePrefix = this.prefixOfOpenTray): boolean {
    return this.nodes.has(namePrefix + controlName);
  }

  readControl(controlName: string, namePrefix = this.prefixOfOpenTray): string {
    return this.nodes.get(namePrefix + controlName)?.control?.text ?? '';
  }

  /** Whether the control shows a message that the shop has refused its value. */
  showsThatValueWasRefused(controlName: string): boolean {
    return this.nodes.get(controlName)?.control?.isRefused === true;
  }

  /** Returns the idempotency key that the next press of a button sends. */
  getIdempotencyKey(buttonName: string): string {
    return this.nodes.get(buttonName)?.control?.pressKey ?? '';
  }

  setOrPressControl(controlName: string, value: string): void {
    this.nodes.get(this.prefixOfOpenTray + controlName)?.control?.set(value);
  }

  unmount(): void {
    this.isClosed = true;
    for (const node of this.nodes.values()) node.cleanUpEffects();
  }

  /** Like React, renders once at the end of the current task, even if several things have changed. */
  private readonly scheduleRender = (): void => {
    if (this.isRenderScheduled) return;
    this.isRenderScheduled = true;
    queueMicrotask(() => {
      this.isRenderScheduled = false;
      if (!this.isClosed) this.renderPageAndForgetRemovedInputs();
    });
  };

  /**
   * Renders the nodes that have changed. As in React, the cleanups of removed nodes run before the effects of the other
   * nodes.
   */
  private renderPageAndForgetRemovedInputs(): void {
    const { page } = this.controller.content.current();
    const renderings = this.renderNodesAndInnerNodes(page?.body ?? [], this.controller.scope, '');
    // Run the cleanups of removed nodes before the effects of the remaining ones. Otherwise, the cleanup of a removed
    // node could undo what its replacement has just set up.
    this.unmountAllExcept(renderings.map(({ name }) => name));
    cleanUpAndRunPendingEffects(renderings.flatMap(({ components }) => components));
    if (page !== this.page) this.stopSendingValuesOfInputsGoneFrom(page);
    this.page = page;
  }

  /**
   * Removes the values of controls that aren't on the new page, so that later requests don't send them. `PageHost` does
   * this in the real app. Simulated pages have no templates, so only the page itself is searched.
   */
  private stopSendingValuesOfInputsGoneFrom(page: PageScaffold | undefined): void {
    const isOnPage = (text: string) => containsValue([], page, text);
    this.controller.scope.inputValues.removeInputsGoneFromPage(isOnPage);
  }

  /** Renders the nodes and all nodes inside them. Children come before their parents in the result. */
  private renderNodesAndInnerNodes(
    nodes: readonly NodeDefinition[],
    scope: NodeScope,
    namePrefix: string,
  ): readonly NodeRendering[] {
    return nodes.flatMap((node) => {
      const component = scope.components.findLoaded(node.type ?? '');
      if (!component) return [];
      const name = `${namePrefix}${node.key ?? ''}`;
      const renderedNode = this.nodes.get(name) ?? new RenderedNode(component, scope, this.scheduleRender);
      this.nodes.set(name, renderedNode);
      const rendering = { name, components: renderedNode.render(node) };
      const { content } = renderedNode.control ?? {};
      const innerRenderings = content
        ? this.renderNodesAndInnerNodes(content.nodes, content.scope, namePrefix + content.name)
        : [];
      return [...innerRenderings, rendering];
    });
  }

  private unmountAllExcept(remainingNames: readonly string[]): void {
    for (const [name, node] of this.nodes) {
      if (remainingNames.includes(name)) continue;
      node.cleanUpEffects();
      this.nodes.delete(name);
    }
  }
}
