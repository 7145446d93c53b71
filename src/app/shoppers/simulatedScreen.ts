import { type AnyDefinition, findComponentAndReadNode, type ViewProps } from '../../engine/nodes/componentRegistry';
import type { NodeDefinition } from '../../engine/nodes/node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from '../../engine/nodes/nodeScope';
import { Stateful } from '../../engine/nodes/Stateful';
import { containsValueEqualToText } from '../../engine/nodes/templates';
import type { PageController } from '../../engine/pages/PageController';
import type { PageScaffold } from '../../engine/pages/pageScaffold';
import type { ContextState } from '../../engine/state/contextState';
import { cleanUpAndRunChangedEffects, RenderedComponent } from './hooks';
import { initialControlValues, prefixWithHouse, trayPrefix, type Values } from './shopDocuments';
import type { ShownControl } from './simulatedComponents';

/** A mounted node with its state, rendered in the same way as in `NodeView`. */
class RenderedNode {
  control: ShownControl | undefined;
  private node: NodeDefinition | undefined;
  private needsRender = false;
  private component: RenderedComponent<ViewProps> | undefined;
  private statefulParent: RenderedComponent<Parameters<typeof Stateful>[0]> | undefined;
  private record = {} as AnyDefinition;
  private readonly contexts: ReadonlyMap<unknown, unknown>;

  constructor(
    private readonly scope: NodeScope,
    private readonly scheduleRender: () => void,
  ) {
    this.contexts = new Map([[NodeScopeContext, scope]]);
  }

  /** Renders the node if it has changed. Returns the rendered components; children come before their parents. */
  renderIfChanged(node: NodeDefinition): readonly RenderedComponent[] {
    const isNew = node !== this.node;
    if (!isNew && !this.needsRender) return [];
    this.needsRender = false;
    if (isNew) this.buildComponent(node);
    this.control = this.component?.render({ record: this.record, node }) as ShownControl | undefined;
    return isNew ? this.componentAndStatefulParent : this.componentAndStatefulParent.slice(0, 1);
  }

  /** React unmounts parents before their children. */
  unmount(): void {
    for (const component of this.componentAndStatefulParent.toReversed()) component.unmount();
  }

  private get componentAndStatefulParent(): readonly RenderedComponent[] {
    return [this.component, this.statefulParent].filter((component) => component !== undefined);
  }

  private buildComponent(node: NodeDefinition): void {
    const { scope } = this;
    const { component, record } = findComponentAndReadNode(scope.components, node, [], (error) =>
      reportFaultOnce(scope, node, error),
    );
    this.node = node;
    this.record = record;
    this.renderStatefulWrapperIfNeeded(node);
    const requestRender = () => {
      this.needsRender = true;
      this.scheduleRender();
    };
    const render = component.LiveView as (props: ViewProps) => unknown;
    this.component ??= new RenderedComponent(render, this.contexts, requestRender);
  }

  /** A node that declares a state or observers is wrapped in `Stateful`, which provides them. */
  private renderStatefulWrapperIfNeeded(node: NodeDefinition): void {
    const { context, stateObservers: observers } = this.record;
    if (!context) return;
    this.statefulParent ??= new RenderedComponent(Stateful, this.contexts, () => {});
    this.statefulParent.render({ node, context, observers, children: null });
  }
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
   * The values that the shopper can read, by the names under which the shop stores them. A value is left out if the
   * page and its tray show different ones, as the shopper can't know which of them is true.
   */
  get unambiguousVisibleValues(): Values {
    const isSameInTray = (name: string) =>
      !this.hasControl(name, trayPrefix) || this.readControl(name, trayPrefix) === this.readControl(name, '');
    const names = Object.keys(initialControlValues).filter((name) => this.hasControl(name, '') && isSameInTray(name));
    return Object.fromEntries(names.map((name) => [prefixWithHouse(name, this.house), this.readControl(name, '')]));
  }

  get cartState(): ContextState | undefined {
    return this.controller.scope.states.findStateCreatingMissing('cart');
  }

  /**
   * The prefix for the controls that the shopper can reach: those in the tray while it is open, as it covers the page.
   */
  get prefixOfOpenTray(): string {
    return this.nodes.has(`${trayPrefix}order`) ? trayPrefix : '';
  }

  hasControl(controlName: string, namePrefix = this.prefixOfOpenTray): boolean {
    return this.nodes.has(namePrefix + controlName);
  }

  readControl(controlName: string, namePrefix = this.prefixOfOpenTray): string {
    return this.nodes.get(namePrefix + controlName)?.control?.text ?? '';
  }

  /** Whether the control shows a message that the shop has refused its value. */
  showsRefusalOf(controlName: string): boolean {
    return this.nodes.get(controlName)?.control?.isRefused === true;
  }

  getIdOfNextPress(buttonName: string): string | undefined {
    return this.nodes.get(buttonName)?.control?.pressId;
  }

  setOrPressControl(controlName: string, value: string): void {
    this.nodes.get(this.prefixOfOpenTray + controlName)?.control?.set(value);
  }

  unmount(): void {
    this.isClosed = true;
    for (const node of this.nodes.values()) node.unmount();
  }

  /** Like React, renders once at the end of the current task, even if several things have changed. */
  private readonly scheduleRender = (): void => {
    if (this.isRenderScheduled) return;
    this.isRenderScheduled = true;
    queueMicrotask(() => {
      this.isRenderScheduled = false;
      if (!this.isClosed) this.renderPage();
    });
  };

  private renderPage(): void {
    const { scope, content } = this.controller;
    const { page } = content.current();
    const renderedNames = new Set<string>();
    const components = this.renderNodes(page?.body ?? [], scope, '', renderedNames);
    for (const [name, node] of this.nodes) {
      if (renderedNames.has(name)) continue;
      node.unmount();
      this.nodes.delete(name);
    }
    cleanUpAndRunChangedEffects(components);
    if (page !== this.page)
      scope.inputValues.removeInputsGoneFromPage((text) => containsValueEqualToText([], page, text));
    this.page = page;
  }

  /** Renders the nodes and all nodes inside them, and adds their names to `renderedNames`. */
  private renderNodes(
    nodes: readonly NodeDefinition[],
    scope: NodeScope,
    namePrefix: string,
    renderedNames: Set<string>,
  ): readonly RenderedComponent[] {
    return nodes.flatMap((node) => {
      if (!scope.components.findLoaded(node.type ?? '')) return [];
      const name = `${namePrefix}${node.key ?? ''}`;
      renderedNames.add(name);
      const renderedNode = this.nodes.get(name) ?? new RenderedNode(scope, this.scheduleRender);
      this.nodes.set(name, renderedNode);
      const components = renderedNode.renderIfChanged(node);
      const { content } = renderedNode.control ?? {};
      if (!content) return components;
      const innerPrefix = namePrefix + content.name;
      const innerComponents = this.renderNodes(content.nodes, content.scope, innerPrefix, renderedNames);
      return [...innerComponents, ...components];
    });
  }
}
