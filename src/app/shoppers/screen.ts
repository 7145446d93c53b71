/*
 * Draws the nodes of a page and lets callers read and set its controls by name. When the page's
 * content changes or a view asks for it, Screen queues one draw, walks the nodes and keeps a Place
 * for each name from one draw to the next. A place draws again only if its node is another object
 * or its view has asked. Places that the walk didn't meet are ended, and then takePart gets what
 * was drawn, with children before their parents.
 */
import { type AnyDefinition, findComponentAndReadNode, type ViewProps } from '../../engine/nodes/componentRegistry';
import type { NodeDefinition } from '../../engine/nodes/node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from '../../engine/nodes/nodeScope';
import { Stateful } from '../../engine/nodes/Stateful';
import { containsText } from '../../engine/nodes/templates';
import type { PageController } from '../../engine/pages/PageController';
import type { PageScaffold } from '../../engine/pages/pageScaffold';
import type { ContextState } from '../../engine/state/contextState';
import { about, first, inTray, type Values } from './documents';
import { Drawn, takePart } from './hooks';
import type { Part } from './parts';

/** A node of a page on screen, with its state around it, as `NodeView` has React draw it. */
class Place {
  part: Part | undefined;
  private node: NodeDefinition | undefined;
  private isOld = false;
  private view: Drawn<ViewProps> | undefined;
  private around: Drawn<Parameters<typeof Stateful>[0]> | undefined;
  private record = {} as AnyDefinition;

  constructor(
    private readonly scope: NodeScope,
    private readonly drawSoon: () => void,
  ) {}

  /** What has been drawn for it, the innermost first. */
  draw(node: NodeDefinition): readonly Drawn[] {
    const isNew = node !== this.node;
    if (!isNew && !this.isOld) return [];
    // Reset before the view is drawn, so that a request made while drawing leads to another draw.
    this.isOld = false;
    if (isNew) this.read(node);
    this.part = this.view?.draw({ record: this.record, node }) as Part | undefined;
    // If only the view has asked, what is around it wasn't drawn again. The view comes first in
    // the list, so the slice leaves just the view.
    return isNew ? this.drawn : this.drawn.slice(0, 1);
  }

  /** React ends what is around before what is in it. */
  end(): void {
    for (const drawn of this.drawn.toReversed()) drawn.end();
  }

  private get drawn(): readonly Drawn[] {
    return [this.view, this.around].filter((drawn) => drawn !== undefined);
  }

  private read(node: NodeDefinition): void {
    const { scope } = this;
    const contexts = new Map([[NodeScopeContext, scope]]);
    const { component, record } = findComponentAndReadNode(scope.components, node, [], (error) =>
      reportFaultOnce(scope, node, error),
    );
    const { context, stateObservers: observers } = record;
    this.node = node;
    this.record = record;
    if (context) {
      this.around ??= new Drawn(Stateful, contexts, () => {});
      this.around.draw({ node, context, observers, children: null });
    }
    // The view is kept when a new node comes to the same place. Its request only marks the place
    // as old, and the next walk draws it.
    this.view ??= new Drawn(component.LiveView as (props: ViewProps) => unknown, contexts, () => {
      this.isOld = true;
      this.drawSoon();
    });
  }
}

/** What a page has on screen. */
export class Screen {
  isGone = false;
  private readonly places = new Map<string, Place>();
  private page: PageScaffold | undefined;
  /**
   * Whether a draw is queued. This becomes false before the draw starts, so a request during a
   * draw queues another one.
   */
  private isDrawing = false;

  constructor(
    readonly controller: PageController,
    readonly path: string,
    readonly house: string | undefined,
  ) {
    controller.content.subscribe(this.drawSoon);
  }

  /** What the shopper can read of each control, by the names of the shop. Where tray and page differ, they can't tell. */
  get shown(): Values {
    const isClear = (name: string) =>
      !this.places.has(inTray + name) || this.read(name, inTray) === this.read(name, '');
    const names = Object.keys(first).filter((name) => this.has(name, '') && isClear(name));
    return Object.fromEntries(names.map((name) => [about(name, this.house), this.read(name, '')]));
  }

  get state(): ContextState | undefined {
    return this.controller.scope.states.findOwnOrLatestState('cart');
  }

  /** The page can't be reached behind its tray. */
  get top(): string {
    // An open tray is recognized by its "order" control. While it is open, has and read look only
    // in the tray, unless the caller passes a place.
    return this.places.has(`${inTray}order`) ? inTray : '';
  }

  has(name: string, place = this.top): boolean {
    return this.places.has(place + name);
  }

  read(name: string, place = this.top): string {
    return this.places.get(place + name)?.part?.text ?? '';
  }

  /** It says that the shop has not taken this. */
  isRefused(name: string): boolean {
    // Unlike read and set, this and pressOf don't put the prefix of an open tray before the name,
    // so the caller must pass the full name.
    return this.places.get(name)?.part?.isRefused === true;
  }

  pressOf(name: string): string | undefined {
    return this.places.get(name)?.part?.press;
  }

  set(name: string, value: string): void {
    this.places.get(this.top + name)?.part?.set(value);
  }

  end(): void {
    this.isGone = true;
    for (const place of this.places.values()) place.end();
  }

  /** React does so at the end of the moment. */
  private readonly drawSoon = (): void => {
    if (this.isDrawing) return;
    this.isDrawing = true;
    queueMicrotask(() => {
      this.isDrawing = false;
      // The page may have ended since the draw was queued.
      if (!this.isGone) this.draw();
    });
  };

  private draw(): void {
    const { scope, content } = this.controller;
    const { page } = content.current();
    const there = new Set<string>();
    // Must come before the loop, which ends the places whose names the walk hasn't added. Without
    // a page, that is all of them.
    const drawn = this.drawNodes(page?.body ?? [], scope, '', there);
    for (const [name, place] of this.places) {
      if (there.has(name)) continue;
      place.end();
      this.places.delete(name);
    }
    takePart(drawn);
    if (page !== this.page) scope.inputValues.removeInputsGoneFromPage((text) => containsText([], page, text));
    this.page = page;
  }

  private drawNodes(
    nodes: readonly NodeDefinition[],
    scope: NodeScope,
    around: string,
    there: Set<string>,
  ): readonly Drawn[] {
    return nodes.flatMap((node) => {
      // A node whose component isn't loaded adds no name, so a place that it had before is ended.
      if (!scope.components.findLoaded(node.type ?? '')) return [];
      const name = `${around}${node.key ?? ''}`;
      there.add(name);
      const place = this.places.get(name) ?? new Place(scope, this.drawSoon);
      this.places.set(name, place);
      // A place with nothing new returns an empty list but keeps its part, so the nodes inside it
      // are still visited and their places stay.
      const drawn = place.draw(node);
      const { inside } = place.part ?? {};
      return inside ? [...this.drawNodes(inside.nodes, inside.scope, around + inside.name, there), ...drawn] : drawn;
    });
  }
}
