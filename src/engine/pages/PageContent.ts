import type { JsonMap } from '../../records/kinds';
import { copy } from '../../records/record';
import { equal } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { contextIn } from '../nodes/node';
import type { NodeScope } from '../nodes/scope';
import { type Listener, Listeners } from '../state/listeners';
import { Deed, type Moment, type Question } from '../state/timeline';
import { loadComponents } from './loadComponents';
import { replaceNode } from './replace';
import { type Content, type InitialScrollPosition, type PageScaffold, readPage } from './scaffold';

/** What a page shows. A document that can't be read is reported and changes nothing. */
export class PageContent {
  private latest: Content = {};
  /** What the screen shows: the latest, once its components are loaded. */
  private drawn = this.latest;
  private loading: Promise<unknown> | undefined;
  /** The document that the page came from, whatever has been changed and added since. */
  private source: JsonMap | undefined;
  private rememberedSource: JsonMap | undefined;
  /** The first and the latest call that have brought the document, and when it came. */
  private broughtBy: Question | undefined;
  private lastBroughtBy: Question | undefined;
  private cameAt = 0;
  private isLonger = false;
  /** What has brought the latest change. */
  private changedBy: Moment | undefined;
  /** The latest replacement of each node. */
  private readonly replaced = new Map<string, { readonly replacement: NodeReplacement; readonly by: Moment }>();
  /** What the next drawing brings in the place of the document on screen: another one, or the same once more. */
  private coming: 'another' | 'same' | undefined;
  private readonly listeners = new Listeners();
  private readonly parts = new Set<PageContent>();

  constructor(
    private readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /** Called just before a document takes the screen, maybe from the one that was remembered. */
    private readonly startAnew: (isSame: boolean, wasRemembered: boolean) => void,
  ) {}

  /** The page as it is, even if the screen doesn't show it yet. */
  get page(): PageScaffold | undefined {
    return this.latest.page;
  }

  get paused(): boolean {
    return this.latest.paused ?? false;
  }

  /** There is no page yet but the one that is remembered. */
  get isRemembered(): boolean {
    return this.latest.remembered !== undefined;
  }

  /** It was written without an amount that the shopper had set before. */
  get lacksAmount(): boolean {
    return this.lastBroughtBy?.lacksAmount ?? false;
  }

  /** Parts have been added at its end. */
  get hasGrown(): boolean {
    return this.isLonger;
  }

  readonly current = (): Content => this.drawn;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Draws the document until the page has come. */
  remember(document: JsonMap): void {
    this.attempt('page', () => {
      this.rememberedSource = document;
      this.update({ remembered: this.read(document) }, undefined, document);
    });
  }

  /** Ends when the page has come. */
  arrival(): Promise<void> {
    return new Promise((resolve) => {
      const leave = this.subscribe(() => {
        if (this.drawn.remembered) return;
        leave();
        resolve();
      });
    });
  }

  /** Whether an answer is newer than the page: no newer one has brought it. */
  isOlderThan(question: Question): boolean {
    return !this.lastBroughtBy || question.knows(this.lastBroughtBy);
  }

  /**
   * The same document says nothing new when it comes again, and the page stays as it has become, unless the backend has
   * changed meanwhile. `by` is the call that has brought it; none for one that only stands in.
   */
  show(document: JsonMap, by?: Question): void {
    const isSame = equal(this.source, document);
    const isOutdated = (this.broughtBy?.leftAt ?? 0) < this.scope.timeline.changedAt;
    this.lastBroughtBy = by ?? this.lastBroughtBy;
    if (isSame && !isOutdated) return;
    this.broughtBy = by ?? this.broughtBy;
    this.attempt('page', () => {
      const { remembered, round = 0 } = this.latest;
      // The same page is not drawn again.
      const read = remembered && equal(this.rememberedSource, document) ? remembered : this.read(document);
      const page = by ? this.withNewer(read, by) : read;
      for (const [id, other] of this.replaced) if (by?.knows(other.by)) this.replaced.delete(id);
      this.source = document;
      this.isLonger = false;
      this.cameAt = this.scope.timeline.now;
      this.coming = isSame ? (this.coming ?? 'same') : 'another';
      const came = { page, remembered: undefined, round: read === remembered ? round : round + 1 };
      const changes = isSame ? came : { ...came, scrollTarget: page.initialScrollPosition };
      this.update(changes, by, read === remembered ? undefined : document);
    });
  }

  /** Adds the next part of a page that comes in parts, unless another page has come since it was asked for. */
  append(document: JsonMap, by: Question): void {
    if (!this.wasThere(by)) return;
    this.attempt('page', () => {
      const { page } = this.latest;
      if (!page) return;
      const { body, loadMore, updatePageUrl } = this.read(document);
      this.isLonger = true;
      this.bring(document, by);
      this.update({ page: copy(page, { body: [...page.body, ...body], loadMore, updatePageUrl }) }, by, document);
    });
  }

  /** Whether this happened on the page as it is, and not on one before it. */
  wasThere({ at }: Moment): boolean {
    return at > this.cameAt;
  }

  /**
   * An older answer doesn't replace what a newer one has written. The result is false when just the same nodes were there
   * before.
   */
  replace(replacements: readonly NodeReplacement[], by: Moment = new Deed()): boolean {
    if (this.broughtBy && !by.knows(this.broughtBy)) return false;
    const before = this.latest.page;
    const partsChanged = [...this.parts].map((part) => part.replace(replacements, by)).includes(true);
    for (const replacement of replacements) {
      const { targetNodeId, widget } = replacement;
      const last = this.replaced.get(targetNodeId);
      if (last && !by.knows(last.by)) continue;
      this.attempt(String(widget.type), () => {
        const page = this.latest.page && replaceNode(this.latest.page, replacement, this.scope.templates);
        if (!page || page === this.latest.page) return;
        this.bring(widget, by);
        this.update({ page: this.withNewer(page, by) }, by);
        this.replaced.delete(targetNodeId);
        this.replaced.set(targetNodeId, { replacement, by });
      });
    }
    return partsChanged || !equal(this.latest.page, before);
  }

  /** The call that `replace` has been ahead of has failed. */
  takeBack(replacements: readonly NodeReplacement[], by: Question): void {
    this.replace(replacements, by);
    for (const { targetNodeId } of replacements) {
      if (this.replaced.get(targetNodeId)?.by === by) this.replaced.delete(targetNodeId);
    }
  }

  /** Nodes that lie over the page without being in its document. Partial updates reach them until `end` is called. */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.show({ body }, this.broughtBy);
    this.parts.add(content);
    return { content, end: () => void this.parts.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    this.update({ scrollTarget: { ...scrollTarget } });
  }

  pause(paused: boolean): void {
    this.update({ paused });
  }

  putPlaceholder(document: JsonMap): void {
    this.attempt('page', () => this.update({ placeholder: this.read(document) }));
  }

  removePlaceholder(): void {
    this.update({ placeholder: undefined });
  }

  /** What has brought a part counts for all that it holds, and for the states that it declares. */
  private bring(part: unknown, by: Moment): void {
    if (typeof part !== 'object' || part === null) return;
    const { timeline } = this.scope;
    timeline.bring(part, by);
    const context = contextIn(part);
    if (context) timeline.bring(context, by);
    for (const inner of Object.values(part)) this.bring(inner, by);
  }

  private read(document: JsonMap): PageScaffold {
    return readPage(document, (error) => this.scope.report({ type: 'page', error }));
  }

  /** What `by` has brought, with the nodes in it that are newer. */
  private withNewer(page: PageScaffold, by: Moment): PageScaffold {
    const newer = [...this.replaced.values()].filter((other) => !by.knows(other.by));
    return newer.reduce((changed, { replacement }) => replaceNode(changed, replacement, this.scope.templates), page);
  }

  private update(changes: Content, by?: Moment, document?: JsonMap): void {
    this.latest = { ...this.latest, ...changes };
    this.changedBy = by ?? this.changedBy;
    const loading = document && loadComponents(this.scope.components, document);
    if (loading) void this.waitFor(loading);
    else if (!this.loading) this.draw();
  }

  private async waitFor(code: Promise<unknown>): Promise<void> {
    this.loading = code;
    await code;
    if (this.loading === code) this.draw();
  }

  private draw(): void {
    this.loading = undefined;
    if (this.coming) this.startAnew(this.coming === 'same', this.drawn.remembered !== undefined);
    this.coming = undefined;
    this.drawn = this.latest;
    this.scope.timeline.draw(this.changedBy, this.broughtBy, () => this.listeners.tell());
    this.changedBy = this.broughtBy;
  }

  private attempt(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}
