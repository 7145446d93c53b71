import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { deepEqual } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { readDeclaredContext } from '../nodes/node';
import type { NodeScope } from '../nodes/nodeScope';
import { type Listener, Listeners } from '../state/listeners';
import { Edit, type RoundTrip, type Source } from '../state/timeline';
import { loadVisibleComponentsFirst } from './loadComponents';
import { type Content, type InitialScrollPosition, type PageScaffold, readPageOrSingleNode } from './pageScaffold';
import { findNodeById, replaceNode } from './replaceNode';

/**
 * One change of the content. Changes are stored as functions, so that later changes can be applied without this one
 * while its components are loading, and again after it when they are loaded.
 */
interface Change {
  readonly apply: (content: Content) => Content;
  /** The edit or the response that has made the change. */
  readonly source?: Source | undefined;
  /** Set if the change brings a whole document: "same" if it equals the document before it, else "another". */
  readonly broughtDocument?: 'another' | 'same' | undefined;
  /**
   * Resolves when the code for the new components is loaded. Until then the screen shows the page without this change.
   */
  codeLoading?: Promise<void> | undefined;
}

/** The latest replacement of a node. */
interface Replacement extends Change {
  readonly source: Source;
  readonly replacement: NodeReplacement;
}

/**
 * The content of a page: its latest document, with all partial updates since. A document that can't be read is reported
 * and changes nothing.
 */
export class PageContent {
  private latestContent: Content = {};
  /** The content on the screen: `latestContent` without the changes whose components are still loading. */
  private drawnContent = this.latestContent;
  /** The content before the first of `changes`. */
  private contentBeforeChanges = this.latestContent;
  private changes: readonly Change[] = [];
  /** The latest document as the backend sent it, without later partial updates. */
  private latestDocument: JsonMap | undefined;
  private rememberedDocument: JsonMap | undefined;
  /** The first request that returned the latest document. The backend may send an equal document several times. */
  private firstSource: RoundTrip | undefined;
  /**
   * The most recent request that returned the latest document. It differs from `firstSource` if the backend has sent an
   * equal document again.
   */
  private latestSource: RoundTrip | undefined;
  /** The logical time at which the latest document was shown. */
  private shownAt = 0;
  /** Whether further parts were appended to the page while the shopper scrolled down. */
  hasGrown = false;
  /** The request or edit that produced the document on the screen. */
  private drawnSource: Source | undefined;
  private readonly replacements = new Map<string, Replacement>();
  private readonly listeners = new Listeners();
  private readonly adoptedContents = new Set<PageContent>();

  constructor(
    private readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /**
     * Called just before a document is drawn. `wasRemembered` tells whether the stored page of the last visit was on
     * the screen until then.
     */
    private readonly onNewDocument: (isSame: boolean, wasRemembered: boolean) => void,
  ) {}

  /**
   * The latest version of the page. The screen may still show an older one, until the code for new components is
   * loaded.
   */
  get latestPage(): PageScaffold | undefined {
    return this.latestContent.page;
  }

  get isCoveredByOtherPage(): boolean {
    return this.latestContent.paused ?? false;
  }

  /** Whether the screen shows the stored page of the last visit, because no response has arrived yet. */
  get showsRememberedPage(): boolean {
    return this.latestContent.remembered !== undefined;
  }

  readonly current = (): Content => this.drawnContent;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Shows the stored page of the last visit until the page arrives. */
  showUntilPageArrives(document: JsonMap): void {
    this.runOrReport('page', () => {
      this.rememberedDocument = document;
      this.setContent({ remembered: this.readPageAndReport(document) }, document);
    });
  }

  /**
   * Returns a promise that resolves when the response of this request is on the screen, or undefined if it already is.
   */
  waitUntilDrawn(roundTrip: RoundTrip): Promise<void> | undefined {
    return this.changes.find(({ source, codeLoading }) => source === roundTrip && codeLoading)?.codeLoading;
  }

  /** Resolves when the stored page of the last visit has been replaced. */
  waitUntilRememberedPageReplaced(): Promise<void> {
    return new Promise((resolve) => {
      const unsubscribe = this.subscribe(() => {
        if (this.drawnContent.remembered) return;
        unsubscribe();
        resolve();
      });
    });
  }

  /** Whether the response of this request is newer than the shown document. */
  isOlderThan(roundTrip: RoundTrip): boolean {
    return !this.latestSource || roundTrip.reflects(this.latestSource);
  }

  /**
   * Shows a document. If it equals the latest one, the page usually stays as it is, with everything that was changed on
   * it since. `source` is the request that returned the document. An error page has no `source`, so any later response
   * replaces it.
   */
  showIfDifferentOrOutdated(document: JsonMap, source?: RoundTrip): void {
    const isSame = deepEqual(this.latestDocument, document);
    const mustDraw = !isSame || this.mustRedrawEqualDocument(source);
    this.latestSource = source ?? this.latestSource;
    if (!mustDraw) return;
    this.firstSource = source ?? this.firstSource;
    this.runOrReport('page', () => this.showDocument(document, isSame, source));
  }

  /**
   * Whether a document must be drawn again although it equals the latest one, because the backend's data has changed
   * since it first sent this document. Example: "Add" has replaced a node with "1 in the cart", and the shopper has
   * then emptied the cart on another page. The same document must now remove "1 in the cart". The response to a later
   * search must be drawn again, too.
   */
  private mustRedrawEqualDocument(source: RoundTrip | undefined): boolean {
    if (!this.firstSource) return true;
    const { mayMissRecentChange, coversSearchesUntil } = this.firstSource;
    return mayMissRecentChange || coversSearchesUntil < (source?.coversSearchesUntil ?? 0);
  }

  private showDocument(document: JsonMap, isSame: boolean, source: RoundTrip | undefined): void {
    const { remembered, version = 0 } = this.latestContent;
    // If the stored page of the last visit is still right, its nodes are used again, so that nothing is drawn twice.
    const isRemembered = remembered !== undefined && deepEqual(this.rememberedDocument, document);
    const page = isRemembered ? remembered : this.readPageAndReport(document);
    if (source) this.forgetReplacementsIncludedIn(document, source);
    const change: Change = {
      apply: (content) => ({
        ...content,
        page,
        remembered: undefined,
        version: isRemembered ? version : version + 1,
        scrollTarget: isSame ? content.scrollTarget : page.initialScrollPosition,
      }),
      source: this.firstSource,
      broughtDocument: isSame && !this.isWaitingForOtherDocument ? 'same' : 'another',
    };
    this.latestDocument = document;
    this.hasGrown = false;
    this.shownAt = this.scope.timeline.currentLogicalTime;
    const newerReplacements = source ? this.replacements.values() : [];
    this.applyChangesAndDrawWhenLoaded([change, ...newerReplacements], document);
  }

  /** Forgets the replacements that the backend had already made when it wrote the document. */
  private forgetReplacementsIncludedIn(document: JsonMap, source: RoundTrip): void {
    for (const [id, replacement] of this.replacements) {
      const isIncluded = source.reflects(replacement.source);
      if (isIncluded && !this.isKeptUntilBackendKnowsInput(replacement, document)) this.replacements.delete(id);
    }
  }

  /** Whether the screen still shows an older document, because components of the latest one are loading. */
  private get isWaitingForOtherDocument(): boolean {
    return this.changes.findLast(({ broughtDocument }) => broughtDocument)?.broughtDocument === 'another';
  }

  /**
   * Whether a node that an input has replaced stays replaced when a new document arrives. It does if the backend
   * doesn't know the input's value yet, and the document describes the node as before.
   */
  private isKeptUntilBackendKnowsInput({ source, replacement }: Replacement, document: JsonMap): boolean {
    if (!(source instanceof Edit) || !source.rootEdit.isInputValue || source.rootEdit.hasOwnCall) return false;
    const findNode = (page?: JsonMap) => page && findNodeById(page, replacement.targetNodeId, this.scope.templates);
    return deepEqual(findNode(this.latestDocument), findNode(document));
  }

  /**
   * Appends the next part of a page that loads in parts. Does nothing if another page has been shown since the request.
   */
  appendUnlessPageChanged(document: JsonMap, source: RoundTrip): void {
    if (!this.happenedOnCurrentPage(source)) return;
    this.runOrReport('page', () => {
      const { body, loadMore, updatePageUrl } = this.readPageAndReport(document);
      this.hasGrown = true;
      this.setSourceOfAllParts(document, source);
      const { version } = this.latestContent;
      const append = (page: PageScaffold) => copyWith(page, { body: [...page.body, ...body], loadMore, updatePageUrl });
      // While the code for this page loads, the screen may still show the previous page. The new nodes must not be
      // appended to the previous page.
      const apply = changePage((page, versionOfPage) => (versionOfPage === version ? append(page) : page));
      this.applyChangesAndDrawWhenLoaded([{ apply, source }], document);
    });
  }

  /**
   * Without `replacements`, returns the source of the page. Otherwise returns the source of each given node: the
   * response or edit that last replaced the node or a node around it, or else the first request that returned the page.
   */
  sourcesOfPageOrNodes(replacements?: readonly NodeReplacement[]): readonly (Source | undefined)[] {
    // If the backend sends an equal document again, its nodes aren't redrawn. The page as a whole then comes from the
    // latest request, but a node that was never replaced still comes from the first one.
    if (!replacements) return [this.latestSource];
    return replacements.map(({ targetNodeId }) => this.findSourceOfNode(targetNodeId));
  }

  private findSourceOfNode(id: string): Source | undefined {
    let latest: Source | undefined = this.firstSource;
    for (const { source, replacement } of this.replacements.values()) {
      const containsNode =
        replacement.targetNodeId === id || findNodeById(replacement.widget, id, this.scope.templates) !== undefined;
      if (containsNode && (!latest || source.reflects(latest))) latest = source;
    }
    return latest;
  }

  /** Whether the edit or request was made after the current page was first shown. */
  happenedOnCurrentPage({ createdAt }: Source): boolean {
    return createdAt > this.shownAt;
  }

  /**
   * Replaces nodes, except those that were replaced by something newer than `source`. Returns false if the page is the
   * same as before.
   */
  replaceNodes(replacements: readonly NodeReplacement[], source: Source = new Edit()): boolean {
    if (this.firstSource && !source.reflects(this.firstSource)) return false;
    const before = this.latestContent.page;
    let hasChanged = false;
    // The nodes may also be in an alert above the page, which isn't a part of the page's document.
    for (const adopted of this.adoptedContents) {
      if (adopted.replaceNodes(replacements, source)) hasChanged = true;
    }
    for (const replacement of replacements) {
      const latest = this.replacements.get(replacement.targetNodeId);
      if (latest && !source.reflects(latest.source)) continue;
      this.runOrReport(String(replacement.widget.type), () => this.replaceNode(replacement, source));
    }
    return hasChanged || !deepEqual(this.latestContent.page, before);
  }

  private replaceNode(replacement: NodeReplacement, source: Source): void {
    const { targetNodeId, widget } = replacement;
    const apply = changePage((page) => replaceNode(page, replacement, this.scope.templates));
    const change = { apply, source, replacement };
    this.setSourceOfAllParts(widget, source);
    this.applyChangesAndDrawWhenLoaded([change, ...this.replacementsNewerThan(source)], widget);
    // Replacements are repeated in the order of the map, so the latest one has to be the last.
    this.replacements.delete(targetNodeId);
    this.replacements.set(targetNodeId, change);
  }

  /**
   * Restores nodes after a request has failed, and forgets that they were ever replaced. Otherwise the restored nodes
   * would also overwrite the nodes of a page that was requested earlier but arrives later.
   */
  rollBackNodes(replacements: readonly NodeReplacement[], source: RoundTrip): void {
    this.replaceNodes(replacements, source);
    for (const { targetNodeId } of replacements) {
      if (this.replacements.get(targetNodeId)?.source === source) this.replacements.delete(targetNodeId);
    }
  }

  /**
   * Takes in nodes that are drawn above the page but aren't part of its document, such as an alert. Partial updates
   * reach them until `end` is called.
   */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.showIfDifferentOrOutdated({ body }, this.firstSource);
    this.adoptedContents.add(content);
    return { content, end: () => void this.adoptedContents.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    this.setContent({ scrollTarget: { ...scrollTarget } });
  }

  setCoveredByOtherPage(isCoveredByOtherPage: boolean): void {
    this.setContent({ paused: isCoveredByOtherPage });
  }

  showPlaceholder(document: JsonMap): void {
    this.runOrReport('page', () => this.setContent({ placeholder: this.readPageAndReport(document) }));
  }

  removePlaceholder(): void {
    this.setContent({ placeholder: undefined });
  }

  /** Sets the source of a part of a document, of everything in it, and of the states that it declares. */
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

  /**
   * Returns the replacements that must be applied again after a node was replaced, because the new node may contain
   * outdated versions of the replaced nodes. These are all replacements newer than `source`, and any later replacements
   * inside them.
   */
  private replacementsNewerThan(source: Source): readonly Replacement[] {
    const { templates } = this.scope;
    const newer: Replacement[] = [];
    for (const other of this.replacements.values()) {
      const { targetNodeId } = other.replacement;
      const isInside = newer.some(({ replacement }) => findNodeById(replacement.widget, targetNodeId, templates));
      if (isInside || !source.reflects(other.source)) newer.push(other);
    }
    return newer;
  }

  private setContent(values: Partial<Content>, document?: JsonMap): void {
    this.applyChangesAndDrawWhenLoaded([{ apply: (content) => ({ ...content, ...values }) }], document);
  }

  /**
   * Applies the changes, and draws them when the components in `document` are loaded. `document` is the page or the
   * node that the first change shows.
   */
  private applyChangesAndDrawWhenLoaded([first, ...others]: readonly [Change, ...Change[]], document?: JsonMap): void {
    const changed = first.apply(this.latestContent);
    if (changed === this.latestContent) return;
    this.latestContent = applyAll(changed, others);
    this.changes = [...this.changes, first, ...others];
    const code = loadVisibleComponentsFirst(this.scope, document);
    if (!code) {
      this.drawLoadedChanges(first.source);
      return;
    }
    first.codeLoading = code.then(() => {
      first.codeLoading = undefined;
      this.drawLoadedChanges(first.source);
    });
  }

  /** Draws all changes whose components are loaded. */
  private drawLoadedChanges(source = this.drawnSource): void {
    this.skipChangesBeforeReadyDocument();
    if (this.changes.every(isReady)) {
      this.contentBeforeChanges = this.latestContent;
      this.changes = [];
    }
    this.drawnContent = applyAll(this.contentBeforeChanges, this.changes.filter(isReady));
    this.scope.timeline.drawWithSource(source, this.drawnSource, () => this.listeners.notify());
  }

  /**
   * When the components of a new document are loaded, drops the earlier changes whose components are still loading,
   * because the document replaces them.
   */
  private skipChangesBeforeReadyDocument(): void {
    const index = this.changes.findLastIndex((change) => change.broughtDocument && isReady(change));
    const documentChange = this.changes[index];
    if (!documentChange) return;
    this.contentBeforeChanges = applyAll(this.contentBeforeChanges, this.changes.slice(0, index + 1).filter(isReady));
    this.changes = this.changes.slice(index + 1);
    this.drawnSource = documentChange.source;
    this.onNewDocument(documentChange.broughtDocument === 'same', this.drawnContent.remembered !== undefined);
  }

  private runOrReport(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}

function isReady({ codeLoading }: Change): boolean {
  return codeLoading === undefined;
}

function applyAll(content: Content, changes: readonly Change[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}

/** Turns a change of the page into a change of the whole content. Without a page nothing changes. */
function changePage(change: (page: PageScaffold, version: number | undefined) => PageScaffold): Change['apply'] {
  return (content) => {
    const page = content.page && change(content.page, content.version);
    return page === content.page ? content : { ...content, page };
  };
}
