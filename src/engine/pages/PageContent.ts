import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { deepEqual } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { contextIn } from '../nodes/node';
import type { NodeScope } from '../nodes/scope';
import { type Listener, Listeners } from '../state/listeners';
import { Edit, type RoundTrip, type Source } from '../state/timeline';
import { loadComponents } from './loadComponents';
import { findNode, replaceNode } from './replace';
import { type Content, type InitialScrollPosition, type PageScaffold, readPage } from './scaffold';

/** One step from what the page was to what it is. */
interface Change {
  readonly apply: (content: Content) => Content;
  /** What has brought it. */
  readonly source?: Source | undefined;
  /** It brings a document in the place of the one on screen: another one, or the same once more. */
  readonly brings?: 'another' | 'same' | undefined;
  /** The code of its components, while that is on its way. The screen goes on without the change. */
  code?: Promise<void> | undefined;
}

/** The latest that has taken the place of a node. */
interface Replacement extends Change {
  readonly source: Source;
  readonly replacement: NodeReplacement;
}

/** What a page shows. A document that can't be read is reported and changes nothing. */
export class PageContent {
  private latest: Content = {};
  /** What the screen shows: the latest, but for the changes that wait for their code. */
  private drawn = this.latest;
  /** What all `changes` begin from, as long as one of them waits. */
  private base = this.latest;
  private changes: readonly Change[] = [];
  /** The document that the page came from, whatever has been changed and added since. */
  private source: JsonMap | undefined;
  private rememberedSource: JsonMap | undefined;
  /** The first and the latest call that have brought the document, and when it came. */
  private firstSource: RoundTrip | undefined;
  private latestSource: RoundTrip | undefined;
  private shownAt = 0;
  /** Parts have been added at its end. */
  hasGrown = false;
  /** What has brought the document on screen. */
  private drawnSource: Source | undefined;
  private readonly replaced = new Map<string, Replacement>();
  private readonly listeners = new Listeners();
  private readonly parts = new Set<PageContent>();

  constructor(
    private readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /** Called just before a document takes the screen, maybe from the one that was remembered. */
    private readonly onNewDocument: (isSame: boolean, wasRemembered: boolean) => void,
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

  readonly current = (): Content => this.drawn;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Draws the document until the page has come. */
  remember(document: JsonMap): void {
    this.attempt('page', () => {
      this.rememberedSource = document;
      this.set({ remembered: this.read(document) }, document);
    });
  }

  /** Ends when the screen shows what the call has brought; none when it does already. */
  drawingOf(roundTrip: RoundTrip): Promise<void> | undefined {
    return this.changes.find(({ source, code }) => source === roundTrip && code)?.code;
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
  isOlderThan(roundTrip: RoundTrip): boolean {
    return !this.latestSource || roundTrip.reflects(this.latestSource);
  }

  /**
   * The same document says nothing new when it comes again, and the page stays as it has become, unless the backend has
   * changed meanwhile. `source` is the call that has brought it; none for one that only stands in.
   */
  show(document: JsonMap, by?: RoundTrip): void {
    const isSame = deepEqual(this.source, document);
    const { isOutdated = true, coversSearchesUntil = 0 } = this.firstSource ?? {};
    // The backend may have changed meanwhile, or this decides about what the one before came too early for.
    const isNews = isOutdated || coversSearchesUntil < (by?.coversSearchesUntil ?? 0);
    this.latestSource = by ?? this.latestSource;
    if (isSame && !isNews) return;
    this.firstSource = by ?? this.firstSource;
    this.attempt('page', () => {
      const { remembered, round = 0 } = this.latest;
      // The same page is not drawn again.
      const read = remembered && deepEqual(this.rememberedSource, document) ? remembered : this.read(document);
      for (const [id, other] of this.replaced)
        if (by?.reflects(other.source) && !this.staysWithControl(other, document)) this.replaced.delete(id);
      this.source = document;
      this.hasGrown = false;
      this.shownAt = this.scope.timeline.now;
      const came = { page: read, remembered: undefined, round: read === remembered ? round : round + 1 };
      const shown = isSame ? came : { ...came, scrollTarget: read.initialScrollPosition };
      const brings = isSame ? (this.changes.findLast((change) => change.brings)?.brings ?? 'same') : 'another';
      const change = { apply: (content: Content) => ({ ...content, ...shown }), source: this.firstSource, brings };
      this.update([change, ...(by ? this.replaced.values() : [])], document);
    });
  }

  /** What a control has put there stays as long as that does: the backend has not heard of it, and says what it did before. */
  private staysWithControl({ source, replacement }: Replacement, document: JsonMap): boolean {
    if (!(source instanceof Edit) || !source.userEdit.isInputValue || source.userEdit.hasOwnCall) return false;
    const nodeIn = (part?: JsonMap) => part && findNode(part, replacement.targetNodeId, this.scope.templates);
    return deepEqual(nodeIn(this.source), nodeIn(document));
  }

  /** Adds the next part of a page that comes in parts, unless another page has come since it was asked for. */
  append(document: JsonMap, source: RoundTrip): void {
    if (!this.isAboutThisPage(source)) return;
    this.attempt('page', () => {
      const { body, loadMore, updatePageUrl } = this.read(document);
      this.hasGrown = true;
      this.setSource(document, source);
      const { round } = this.latest;
      const add = (page: PageScaffold) => copyWith(page, { body: [...page.body, ...body], loadMore, updatePageUrl });
      // The screen may still show the page before it.
      const apply = onPage((page, its) => (its === round ? add(page) : page));
      this.update([{ apply, source }], document);
    });
  }

  /** What has brought the page, or these nodes as they are now, each by itself or with a node around it. */
  sourcesOf(replacements?: readonly NodeReplacement[]): readonly (Source | undefined)[] {
    // Nodes stay as they have become when the same document comes again.
    if (!replacements) return [this.latestSource];
    const { templates } = this.scope;
    return replacements.map(({ targetNodeId: id }) => {
      const around = [...this.replaced.values()].filter(
        ({ replacement: { targetNodeId, widget } }) => targetNodeId === id || findNode(widget, id, templates),
      );
      return around.reduce<Source | undefined>(
        (last, { source }) => (!last || source.reflects(last) ? source : last),
        this.firstSource,
      );
    });
  }

  /** Whether this happened on the page as it is, and not on one before it. */
  isAboutThisPage({ createdAt }: Source): boolean {
    return createdAt > this.shownAt;
  }

  /**
   * An older answer doesn't replace what a newer one has written. The result is false when just the same nodes were there
   * before.
   */
  replace(replacements: readonly NodeReplacement[], source: Source = new Edit()): boolean {
    if (this.firstSource && !source.reflects(this.firstSource)) return false;
    const before = this.latest.page;
    const partsChanged = [...this.parts].map((part) => part.replace(replacements, source)).includes(true);
    for (const replacement of replacements) {
      const { targetNodeId, widget } = replacement;
      const last = this.replaced.get(targetNodeId);
      if (last && !source.reflects(last.source)) continue;
      this.attempt(String(widget.type), () => {
        const apply = onPage((page) => replaceNode(page, replacement, this.scope.templates));
        this.setSource(widget, source);
        const change = { apply, source, replacement };
        this.update([change, ...this.newerThan(source)], widget);
        this.replaced.delete(targetNodeId);
        this.replaced.set(targetNodeId, change);
      });
    }
    return partsChanged || !deepEqual(this.latest.page, before);
  }

  /** The call that `replace` has been ahead of has failed. */
  rollBack(replacements: readonly NodeReplacement[], by: RoundTrip): void {
    this.replace(replacements, by);
    for (const { targetNodeId } of replacements) {
      if (this.replaced.get(targetNodeId)?.source === by) this.replaced.delete(targetNodeId);
    }
  }

  /** Nodes that lie over the page without being in its document. Partial updates reach them until `end` is called. */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.show({ body }, this.firstSource);
    this.parts.add(content);
    return { content, end: () => void this.parts.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    this.set({ scrollTarget: { ...scrollTarget } });
  }

  pause(paused: boolean): void {
    this.set({ paused });
  }

  putPlaceholder(document: JsonMap): void {
    this.attempt('page', () => this.set({ placeholder: this.read(document) }));
  }

  removePlaceholder(): void {
    this.set({ placeholder: undefined });
  }

  /** What has brought a part counts for all that it holds, and for the states that it declares. */
  private setSource(part: unknown, by: Source): void {
    if (typeof part !== 'object' || part === null) return;
    const { timeline } = this.scope;
    timeline.setSource(part, by);
    const context = contextIn(part);
    if (context) timeline.setSource(context, by);
    for (const inner of Object.values(part)) this.setSource(inner, by);
  }

  private read(document: JsonMap): PageScaffold {
    return readPage(document, (error) => this.scope.report({ type: 'page', error }));
  }

  /** What `source` has brought gets back the nodes in it that are newer, each with what has come into it since. */
  private newerThan(by: Source): readonly Replacement[] {
    const newer: Replacement[] = [];
    for (const other of this.replaced.values()) {
      const { targetNodeId: id } = other.replacement;
      const isIn = newer.some(({ replacement }) => findNode(replacement.widget, id, this.scope.templates));
      if (isIn || !by.reflects(other.source)) newer.push(other);
    }
    return newer;
  }

  private set(values: Partial<Content>, document?: JsonMap): void {
    this.update([{ apply: (content) => ({ ...content, ...values }) }], document);
  }

  /** The first of the changes comes with what is in the document. */
  private update([first, ...others]: readonly [Change, ...Change[]], document?: JsonMap): void {
    const changed = first.apply(this.latest);
    if (changed === this.latest) return;
    this.latest = after(changed, others);
    this.changes = [...this.changes, first, ...others];
    const code = loadComponents(this.scope, document);
    const draw = () => {
      first.code = undefined;
      this.draw(first.source);
    };
    first.code = code?.then(draw);
    if (!code) draw();
  }

  /** Draws all whose code is there. Nobody waits for what a newer document has taken the place of. */
  private draw(by = this.drawnSource): void {
    const isReady = ({ code }: Change) => !code;
    const place = this.changes.findLastIndex((change) => change.brings && isReady(change));
    const document = this.changes[place];
    if (document) {
      this.base = after(this.base, this.changes.slice(0, place + 1).filter(isReady));
      this.changes = this.changes.slice(place + 1);
      this.drawnSource = document.source;
      this.onNewDocument(document.brings === 'same', this.drawn.remembered !== undefined);
    }
    if (this.changes.every(isReady)) {
      this.base = this.latest;
      this.changes = [];
    }
    this.drawn = after(this.base, this.changes.filter(isReady));
    this.scope.timeline.drawFrom(by, this.drawnSource, () => this.listeners.notify());
  }

  private attempt(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}

function after(content: Content, changes: readonly Change[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}

function onPage(change: (page: PageScaffold, round: number | undefined) => PageScaffold): Change['apply'] {
  return (content) => {
    const page = content.page && change(content.page, content.round);
    return page === content.page ? content : { ...content, page };
  };
}
