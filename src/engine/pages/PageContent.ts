import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { deepEqual } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { readDeclaredContext } from '../nodes/node';
import type { NodeScope } from '../nodes/nodeScope';
import { type Listener, Listeners } from '../state/listeners';
import { Edit, type RoundTrip, type Source } from '../state/timeline';
import { loadComponents } from './loadComponents';
import { type Content, type InitialScrollPosition, type PageScaffold, readPageOrSingleNode } from './pageScaffold';
import { findNodeById, replaceNode } from './replaceNode';

/** One step from what the page was to what it is. */
interface Change {
  readonly apply: (content: Content) => Content;
  /** What has brought it. */
  readonly source?: Source | undefined;
  /** It brings a document in the place of the one on screen: another one, or the same once more. */
  readonly broughtDocument?: 'another' | 'same' | undefined;
  /** The code of its components, while that is on its way. The screen goes on without the change. */
  codeLoading?: Promise<void> | undefined;
}

/** The latest that has taken the place of a node. */
interface Replacement extends Change {
  readonly source: Source;
  readonly replacement: NodeReplacement;
}

/** What a page shows. A document that can't be read is reported and changes nothing. */
export class PageContent {
  private latestContent: Content = {};
  /** What the screen shows: the latest, but for the changes that wait for their code. */
  private drawnContent = this.latestContent;
  /** What all `changes` begin from, as long as one of them waits. */
  private contentBeforeChanges = this.latestContent;
  private changes: readonly Change[] = [];
  /** The document that the page came from, whatever has been changed and added since. */
  private latestDocument: JsonMap | undefined;
  private rememberedDocument: JsonMap | undefined;
  /** The first and the latest call that have brought the document, and when it came. */
  private firstSource: RoundTrip | undefined;
  private latestSource: RoundTrip | undefined;
  private shownAt = 0;
  /** Parts have been added at its end. */
  hasGrown = false;
  /** What has brought the document on screen. */
  private drawnSource: Source | undefined;
  private readonly replacements = new Map<string, Replacement>();
  private readonly listeners = new Listeners();
  private readonly adoptedContents = new Set<PageContent>();

  constructor(
    private readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /** Called just before a document takes the screen, maybe from the one that was remembered. */
    private readonly onNewDocument: (isSame: boolean, wasRemembered: boolean) => void,
  ) {}

  /** The page as it is, even if the screen doesn't show it yet. */
  get latestPage(): PageScaffold | undefined {
    return this.latestContent.page;
  }

  get isPaused(): boolean {
    return this.latestContent.paused ?? false;
  }

  /** There is no page yet but the one that is remembered. */
  get showsRememberedPage(): boolean {
    return this.latestContent.remembered !== undefined;
  }

  readonly current = (): Content => this.drawnContent;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Draws the document until the page has come. */
  showUntilPageArrives(document: JsonMap): void {
    this.runOrReport('page', () => {
      this.rememberedDocument = document;
      this.setContent({ remembered: this.readPageAndReport(document) }, document);
    });
  }

  /** Ends when the screen shows what the call has brought; none when it does already. */
  waitUntilDrawn(roundTrip: RoundTrip): Promise<void> | undefined {
    return this.changes.find(({ source, codeLoading }) => source === roundTrip && codeLoading)?.codeLoading;
  }

  /** Ends when the page has come. */
  waitForPage(): Promise<void> {
    return new Promise((resolve) => {
      const leave = this.subscribe(() => {
        if (this.drawnContent.remembered) return;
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
  showUnlessRepeated(document: JsonMap, source?: RoundTrip): void {
    const isSame = deepEqual(this.latestDocument, document);
    const { mayMissRecentChange = true, coversSearchesUntil = 0 } = this.firstSource ?? {};
    // The backend may have changed meanwhile, or this decides about what the one before came too early for.
    const isNews = mayMissRecentChange || coversSearchesUntil < (source?.coversSearchesUntil ?? 0);
    this.latestSource = source ?? this.latestSource;
    if (isSame && !isNews) return;
    this.firstSource = source ?? this.firstSource;
    this.runOrReport('page', () => {
      const { remembered, round = 0 } = this.latestContent;
      // The same page is not drawn again.
      const read =
        remembered && deepEqual(this.rememberedDocument, document) ? remembered : this.readPageAndReport(document);
      for (const [id, other] of this.replacements)
        if (source?.reflects(other.source) && !this.isKeptWithControl(other, document)) this.replacements.delete(id);
      this.latestDocument = document;
      this.hasGrown = false;
      this.shownAt = this.scope.timeline.currentLogicalTime;
      const came = { page: read, remembered: undefined, round: read === remembered ? round : round + 1 };
      const shown = isSame ? came : { ...came, scrollTarget: read.initialScrollPosition };
      const broughtDocument = isSame
        ? (this.changes.findLast((change) => change.broughtDocument)?.broughtDocument ?? 'same')
        : 'another';
      const change = {
        apply: (content: Content) => ({ ...content, ...shown }),
        source: this.firstSource,
        broughtDocument,
      };
      this.applyChanges([change, ...(source ? this.replacements.values() : [])], document);
    });
  }

  /** What a control has put there stays as long as that does: the backend has not heard of it, and says what it did before. */
  private isKeptWithControl({ source, replacement }: Replacement, document: JsonMap): boolean {
    if (!(source instanceof Edit) || !source.rootEdit.isInputValue || source.rootEdit.hasOwnCall) return false;
    const nodeIn = (part?: JsonMap) => part && findNodeById(part, replacement.targetNodeId, this.scope.templates);
    return deepEqual(nodeIn(this.latestDocument), nodeIn(document));
  }

  /** Adds the next part of a page that comes in parts, unless another page has come since it was asked for. */
  appendUnlessPageChanged(document: JsonMap, source: RoundTrip): void {
    if (!this.happenedOnCurrentPage(source)) return;
    this.runOrReport('page', () => {
      const { body, loadMore, updatePageUrl } = this.readPageAndReport(document);
      this.hasGrown = true;
      this.setSourceOfAllParts(document, source);
      const { round } = this.latestContent;
      const add = (page: PageScaffold) => copyWith(page, { body: [...page.body, ...body], loadMore, updatePageUrl });
      // The screen may still show the page before it.
      const apply = changePage((page, its) => (its === round ? add(page) : page));
      this.applyChanges([{ apply, source }], document);
    });
  }

  /** What has brought the page, or these nodes as they are now, each by itself or with a node around it. */
  sourcesOfPageOrNodes(replacements?: readonly NodeReplacement[]): readonly (Source | undefined)[] {
    // Nodes stay as they have become when the same document comes again.
    if (!replacements) return [this.latestSource];
    const { templates } = this.scope;
    return replacements.map(({ targetNodeId: id }) => {
      const around = [...this.replacements.values()].filter(
        ({ replacement: { targetNodeId, widget } }) => targetNodeId === id || findNodeById(widget, id, templates),
      );
      return around.reduce<Source | undefined>(
        (last, { source }) => (!last || source.reflects(last) ? source : last),
        this.firstSource,
      );
    });
  }

  /** Whether this happened on the page as it is, and not on one before it. */
  happenedOnCurrentPage({ createdAt }: Source): boolean {
    return createdAt > this.shownAt;
  }

  /**
   * An older answer doesn't replace what a newer one has written. The result is false when just the same nodes were there
   * before.
   */
  replaceNodes(replacements: readonly NodeReplacement[], source: Source = new Edit()): boolean {
    if (this.firstSource && !source.reflects(this.firstSource)) return false;
    const before = this.latestContent.page;
    const partsChanged = [...this.adoptedContents]
      .map((part) => part.replaceNodes(replacements, source))
      .includes(true);
    for (const replacement of replacements) {
      const { targetNodeId, widget } = replacement;
      const last = this.replacements.get(targetNodeId);
      if (last && !source.reflects(last.source)) continue;
      this.runOrReport(String(widget.type), () => {
        const apply = changePage((page) => replaceNode(page, replacement, this.scope.templates));
        this.setSourceOfAllParts(widget, source);
        const change = { apply, source, replacement };
        this.applyChanges([change, ...this.replacementsNewerThan(source)], widget);
        this.replacements.delete(targetNodeId);
        this.replacements.set(targetNodeId, change);
      });
    }
    return partsChanged || !deepEqual(this.latestContent.page, before);
  }

  /** The call that `replaceNodes` has been ahead of has failed. */
  rollBackNodes(replacements: readonly NodeReplacement[], source: RoundTrip): void {
    this.replaceNodes(replacements, source);
    for (const { targetNodeId } of replacements) {
      if (this.replacements.get(targetNodeId)?.source === source) this.replacements.delete(targetNodeId);
    }
  }

  /** Nodes that lie over the page without being in its document. Partial updates reach them until `end` is called. */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.showUnlessRepeated({ body }, this.firstSource);
    this.adoptedContents.add(content);
    return { content, end: () => void this.adoptedContents.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    this.setContent({ scrollTarget: { ...scrollTarget } });
  }

  setPaused(isPaused: boolean): void {
    this.setContent({ paused: isPaused });
  }

  showPlaceholder(document: JsonMap): void {
    this.runOrReport('page', () => this.setContent({ placeholder: this.readPageAndReport(document) }));
  }

  removePlaceholder(): void {
    this.setContent({ placeholder: undefined });
  }

  /** What has brought a part counts for all that it holds, and for the states that it declares. */
  private setSourceOfAllParts(part: unknown, source: Source): void {
    if (typeof part !== 'object' || part === null) return;
    const { timeline } = this.scope;
    timeline.setDocumentSource(part, source);
    const context = readDeclaredContext(part);
    if (context) timeline.setDocumentSource(context, source);
    for (const inner of Object.values(part)) this.setSourceOfAllParts(inner, source);
  }

  private readPageAndReport(document: JsonMap): PageScaffold {
    return readPageOrSingleNode(document, (error) => this.scope.report({ type: 'page', error }));
  }

  /** What `source` has brought gets back the nodes in it that are newer, each with what has come into it since. */
  private replacementsNewerThan(source: Source): readonly Replacement[] {
    const newer: Replacement[] = [];
    for (const other of this.replacements.values()) {
      const { targetNodeId: id } = other.replacement;
      const isIn = newer.some(({ replacement }) => findNodeById(replacement.widget, id, this.scope.templates));
      if (isIn || !source.reflects(other.source)) newer.push(other);
    }
    return newer;
  }

  private setContent(values: Partial<Content>, document?: JsonMap): void {
    this.applyChanges([{ apply: (content) => ({ ...content, ...values }) }], document);
  }

  /** The first of the changes comes with what is in the document. */
  private applyChanges([first, ...others]: readonly [Change, ...Change[]], document?: JsonMap): void {
    const changed = first.apply(this.latestContent);
    if (changed === this.latestContent) return;
    this.latestContent = applyAll(changed, others);
    this.changes = [...this.changes, first, ...others];
    const code = loadComponents(this.scope, document);
    const draw = () => {
      first.codeLoading = undefined;
      this.drawReadyChanges(first.source);
    };
    first.codeLoading = code?.then(draw);
    if (!code) draw();
  }

  /** Draws all whose code is there. Nobody waits for what a newer document has taken the place of. */
  private drawReadyChanges(source = this.drawnSource): void {
    const isReady = ({ codeLoading }: Change) => !codeLoading;
    const place = this.changes.findLastIndex((change) => change.broughtDocument && isReady(change));
    const document = this.changes[place];
    if (document) {
      this.contentBeforeChanges = applyAll(this.contentBeforeChanges, this.changes.slice(0, place + 1).filter(isReady));
      this.changes = this.changes.slice(place + 1);
      this.drawnSource = document.source;
      this.onNewDocument(document.broughtDocument === 'same', this.drawnContent.remembered !== undefined);
    }
    if (this.changes.every(isReady)) {
      this.contentBeforeChanges = this.latestContent;
      this.changes = [];
    }
    this.drawnContent = applyAll(this.contentBeforeChanges, this.changes.filter(isReady));
    this.scope.timeline.drawWithSource(source, this.drawnSource, () => this.listeners.notify());
  }

  private runOrReport(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}

function applyAll(content: Content, changes: readonly Change[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}

function changePage(change: (page: PageScaffold, round: number | undefined) => PageScaffold): Change['apply'] {
  return (content) => {
    const page = content.page && change(content.page, content.round);
    return page === content.page ? content : { ...content, page };
  };
}
