import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { deepEqual } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { readDeclaredContext } from '../nodes/node';
import type { StoredTemplate } from '../nodes/templates';
import { runOrReport } from '../state/runOrReport';
import { Edit, type RoundTrip, type Source } from '../state/timeline';
import { type ContentChange, ContentStore } from './contentStore';
import { type Content, type InitialScrollPosition, type PageScaffold, readPageOrSingleNode } from './pageScaffold';
import { findNodeById, replaceNode } from './replaceNode';

/** The latest document of a page, without later partial updates. */
interface LatestDocument {
  /** Undefined until the first document has arrived. */
  readonly document?: JsonMap;
  /** The first request that returned the document. The backend may send an equal document several times. */
  readonly firstSource?: RoundTrip | undefined;
  /** The most recent request that returned this document or an equal document. */
  readonly latestSource?: RoundTrip | undefined;
  /** The logical time at which the document was shown. */
  readonly shownAt: number;
  /** Whether further parts of a long list were appended to the page while the shopper scrolled down. */
  readonly hasAppendedParts: boolean;
}

/** A node replacement that was applied to the page. */
interface AppliedReplacement extends ContentChange {
  readonly source: Source;
  readonly replacement: NodeReplacement;
}

/**
 * The content of a page: its latest document, with all partial updates since. If a new document can't be read, the
 * error is reported, and the page stays as it is.
 */
export class PageContent extends ContentStore {
  private latestDocument: LatestDocument = { shownAt: 0, hasAppendedParts: false };
  /** The document from the last visit. It is shown until the current version of the page arrives. */
  private cachedDocument: JsonMap | undefined;
  /** The latest replacement of each replaced node, in the order in which the replacements were applied. */
  private replacements: readonly AppliedReplacement[] = [];
  /** The contents of alerts above the page. Partial updates of the page also replace nodes in these alerts. */
  private readonly contentsAbovePage = new Set<PageContent>();

  /**
   * The latest version of the page. While the code for its components is still loading, the screen shows an older
   * version.
   */
  get latestPage(): PageScaffold | undefined {
    return this.latestContent.page;
  }

  get isCoveredByOtherPage(): boolean {
    return this.latestContent.paused ?? false;
  }

  /** Whether the page shows its cached copy from the last visit, because no response has arrived yet. */
  get isShowingCachedCopy(): boolean {
    return this.latestContent.cachedCopy !== undefined;
  }

  /** The most recent request that returned the page. */
  get lastRequestThatReturnedShownPage(): RoundTrip | undefined {
    return this.latestDocument.latestSource;
  }

  /** Whether further parts of a long list were appended to the page while the shopper scrolled down. */
  get hasAppendedParts(): boolean {
    return this.latestDocument.hasAppendedParts;
  }

  /** Shows the cached copy from the last visit until the current version of the page arrives. */
  showCachedCopyUntilNewPage(document: JsonMap): void {
    this.runAndReportError('page', () => {
      this.cachedDocument = document;
      this.setValuesAndDrawWhenLoaded({ cachedCopy: this.readPageAndReportErrors(document) }, document);
    });
  }

  /** Resolves when the current version of the page has replaced the cached copy from the last visit. */
  waitUntilCachedCopyReplaced(): Promise<void> {
    return new Promise((resolve) => {
      const unsubscribe = this.subscribe(() => {
        if (this.current().cachedCopy) return;
        unsubscribe();
        resolve();
      });
    });
  }

  /** Whether the shown document is older than the response to `roundTrip`. */
  isOlderThanAnswerTo(roundTrip: RoundTrip): boolean {
    return !this.lastRequestThatReturnedShownPage || roundTrip.reflects(this.lastRequestThatReturnedShownPage);
  }

  /**
   * Shows a new document on the page. If the document is the same as the latest one, the page usually isn't redrawn, so
   * that changes made since then stay visible.
   *
   * `source` is the request that returned the document. Omit `source` for a substitute, such as an error page: any
   * response can then replace the substitute, even the response to an older request.
   */
  showUnlessScreenAlreadyMatches(document: JsonMap, source?: RoundTrip): void {
    const isSameDocument = deepEqual(this.latestDocument.document, document);
    if (isSameDocument && !this.mustRedrawSameDocument(source)) {
      this.latestDocument = { ...this.latestDocument, latestSource: source ?? this.latestDocument.latestSource };
      return;
    }
    this.runAndReportError('page', () => {
      if (source) this.showPageWithNewerReplacements(document, isSameDocument, source);
      else this.showDocumentWithPreviousSource(document, isSameDocument);
    });
  }

  /**
   * Whether to redraw the page although the new document is identical to the latest one. This is necessary if the
   * screen may have changed since. Example: the document says "Add", and after a tap the screen says "1 in the cart".
   * Then the shopper empties the cart on another page, and the new document says "Add" again.
   *
   * The response to a newer search is always drawn.
   */
  private mustRedrawSameDocument(source: RoundTrip | undefined): boolean {
    const { firstSource } = this.latestDocument;
    if (!firstSource) return true;
    const isForLaterSearch = source !== undefined && source.reflectsSearchesUntil > firstSource.reflectsSearchesUntil;
    return firstSource.mayMissRecentChange || isForLaterSearch;
  }

  /**
   * Shows a document as the new page. If a node was replaced after the document was created, the newer node stays.
   * Example: the shopper taps "+" while the page reloads. The document still says "1 in the cart", but the page must
   * show 2.
   */
  private showPageWithNewerReplacements(document: JsonMap, isSameDocument: boolean, source: RoundTrip): void {
    const apply = this.createPageAndScrollChange(document, isSameDocument);
    // Do this before recording the new document, because `isObsolete` compares it with the previous one.
    this.replacements = this.replacements.filter((replacement) => !this.isObsolete(replacement, document, source));
    this.recordShownDocument(document, { firstSource: source, latestSource: source });
    this.applyNowAndDrawWhenLoaded({ apply, source, document, isNewPage: true }, this.replacements);
  }

  /**
   * Shows a document that no request of this page has returned, such as an error page. Replacements of single nodes
   * aren't applied to this document, but `this.replacements` keeps them for the next real page.
   */
  private showDocumentWithPreviousSource(document: JsonMap, isSameDocument: boolean): void {
    const apply = this.createPageAndScrollChange(document, isSameDocument);
    // The document has no source of its own, so give it the source of the previous page. Without any source, its values
    // would count as newer than the shopper's edits.
    const source = this.latestDocument.firstSource;
    this.recordShownDocument(document);
    this.applyNowAndDrawWhenLoaded({ apply, source, document, isNewPage: true });
  }

  /** Reads a document, and returns the function that puts it on the page. Throws if the document can't be read. */
  private createPageAndScrollChange(document: JsonMap, isSameDocument: boolean): ContentChange['apply'] {
    const newPage = this.readContent(document);
    // If the same document is drawn again, the page stays where the shopper has scrolled it.
    const scrollTarget = isSameDocument ? undefined : { scrollTarget: newPage.page.initialScrollPosition };
    return (content) => ({ ...content, ...newPage, ...scrollTarget });
  }

  /** Records that the page now shows `document`. Without `sources`, keeps the sources of the previous document. */
  private recordShownDocument(document: JsonMap, sources?: Pick<LatestDocument, 'firstSource' | 'latestSource'>): void {
    const shownAt = this.scope.timeline.currentLogicalTime;
    this.latestDocument = { ...this.latestDocument, ...sources, document, shownAt, hasAppendedParts: false };
  }

  /**
   * Reads a document and gives the page a new version number, which mounts all its nodes again. If the document equals
   * the cached copy that is already on the screen, the version number stays the same, so that parts of the page don't
   * load their own content a second time.
   */
  private readContent(document: JsonMap): Content & { readonly page: PageScaffold } {
    const { cachedCopy, version = 0 } = this.latestContent;
    if (cachedCopy && deepEqual(this.cachedDocument, document))
      return { page: cachedCopy, cachedCopy: undefined, version };
    return { page: this.readPageAndReportErrors(document), cachedCopy: undefined, version: version + 1 };
  }

  /**
   * Whether a new version of the page makes an earlier replacement of a node obsolete. Usually it does if the backend
   * already knew the edit or request that caused the replacement when it created the new version. `documentSource` is
   * the request that returned the new version.
   */
  private isObsolete(
    { source, replacement }: AppliedReplacement,
    document: JsonMap,
    documentSource: RoundTrip,
  ): boolean {
    if (!documentSource.reflects(source)) return false;
    if (!isInputWithoutOwnCall(source)) return true;
    // The shopper's choice has replaced this node without sending a request, so the backend may not know about the
    // choice. Keep the replacement until the backend sends a changed version of the original node.
    const findNode = (page?: JsonMap) => page && findNodeById(page, replacement.targetNodeId, this.scope.templates);
    return !deepEqual(findNode(this.latestDocument.document), findNode(document));
  }

  /**
   * Appends the next part of a long list, which loads while the shopper scrolls down. If the part can't be read, the
   * error is reported, and the page stays as it is.
   */
  appendPartUnlessPageIsNewer(document: JsonMap, source: RoundTrip): void {
    // Ignore a part that was requested for an earlier page.
    if (!this.wasSourceCreatedAfterDocumentShown(source)) return;
    this.runAndReportError('page', () => this.appendPart(document, source));
  }

  private appendPart(document: JsonMap, source: RoundTrip): void {
    const part = this.readPageAndReportErrors(document);
    this.setSourceOfAllParts(document, source);
    // Only this version of the page gets the part, and not an older one that may still be on the screen.
    const { version } = this.latestContent;
    this.applyNowAndDrawWhenLoaded({ apply: (content) => appendToVersion(content, version, part), source, document });
    // Remember that the list has several parts. Changes on other pages then no longer reload this page, because a
    // reload would throw the shopper back to the top of the list.
    this.latestDocument = { ...this.latestDocument, hasAppendedParts: true };
  }

  /**
   * Returns the edit or response that last replaced a node or one of its ancestors. If the node was never replaced,
   * returns the first request that returned the current document. Later requests that returned an equal document don't
   * count, because the node wasn't drawn again.
   */
  findNodeSourceOrPageSource(id: string): Source | undefined {
    let latest: Source | undefined = this.latestDocument.firstSource;
    for (const { source, replacement } of this.replacements) {
      const containsNode =
        replacement.targetNodeId === id || findNodeById(replacement.widget, id, this.scope.templates) !== undefined;
      if (containsNode && (!latest || source.reflects(latest))) latest = source;
    }
    return latest;
  }

  /** Whether the edit or request was made after the current page was first shown. */
  wasSourceCreatedAfterDocumentShown({ createdAt }: Source): boolean {
    return createdAt > this.latestDocument.shownAt;
  }

  /**
   * Replaces nodes of the page and of the alerts above it, except nodes that come from a newer source than `source`.
   * Returns whether anything has changed. If so, `ActionRunner` treats the next tap as deliberate, and not as an
   * accidental double tap.
   */
  replaceNodes(replacements: readonly NodeReplacement[], source: Source = new Edit()): boolean {
    const { firstSource } = this.latestDocument;
    // Ignore a late response if the page was reloaded in the meantime: the page already has newer nodes.
    if (firstSource && !source.reflects(firstSource)) return false;
    const changes = [this, ...this.contentsAbovePage].flatMap((content) =>
      replacements.map((replacement) => content.replaceNodeUnlessNewer(replacement, source)),
    );
    return changes.includes(true);
  }

  /** Replaces a node, unless the page already has a newer version of the node. Returns whether the page has changed. */
  private replaceNodeUnlessNewer(replacement: NodeReplacement, source: Source): boolean {
    const { targetNodeId, widget } = replacement;
    const previous = this.replacements.find((other) => other.replacement.targetNodeId === targetNodeId);
    if (previous && !source.reflects(previous.source)) return false;
    const pageBefore = this.latestPage;
    this.runAndReportError(String(widget.type), () => this.replaceNodeAndReapplyNewerReplacements(replacement, source));
    return this.latestPage !== pageBefore;
  }

  /**
   * Replaces a node. If the new node is a whole list, it may contain outdated copies of other nodes. Example: the
   * shopper taps "+" on a product while the list is loading. The new list still has the old amount, so the newer
   * replacement of the product is applied again.
   */
  private replaceNodeAndReapplyNewerReplacements(replacement: NodeReplacement, source: Source): void {
    const { templates } = this.scope;
    const change = createReplacementChange(replacement, source, templates);
    // The new node takes the place of the previous replacement of the same node.
    const others = this.replacements.filter((other) => other.replacement.targetNodeId !== replacement.targetNodeId);
    const { older, newer } = splitByAge(others, source, templates);
    // Set the source before the page changes, because components read the source of their node while they are drawn.
    this.setSourceOfAllParts(replacement.widget, source);
    this.applyNowAndDrawWhenLoaded(change, newer);
    this.replacements = [...older, change, ...newer];
  }

  /**
   * Shows the fallback nodes of a failed request. The next page always overrides these nodes, even if it was requested
   * before the failure, because the nodes aren't kept in `replacements`.
   */
  showFallbackNodesUntilNextPage(fallbacks: readonly NodeReplacement[], source: RoundTrip): void {
    this.replaceNodes(fallbacks, source);
    this.replacements = this.replacements.filter((other) => other.source !== source);
  }

  /**
   * Creates the content for nodes that are drawn above the page but aren't part of its document, such as an alert.
   * Until `end` is called, partial updates of the page also replace nodes in this content.
   */
  createContentUpdatedWithPage(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.showUnlessScreenAlreadyMatches({ body }, this.latestDocument.firstSource);
    this.contentsAbovePage.add(content);
    return { content, end: () => void this.contentsAbovePage.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    // The target must be a new object, because the page only scrolls when the object changes.
    this.setValuesAndDrawWhenLoaded({ scrollTarget: { ...scrollTarget } });
  }

  setCoveredByOtherPage(isCoveredByOtherPage: boolean): void {
    this.setValuesAndDrawWhenLoaded({ paused: isCoveredByOtherPage });
  }

  showPlaceholder(document: JsonMap): void {
    this.runAndReportError('page', () =>
      this.setValuesAndDrawWhenLoaded({ placeholder: this.readPageAndReportErrors(document) }),
    );
  }

  removePlaceholder(): void {
    this.setValuesAndDrawWhenLoaded({ placeholder: undefined });
  }

  /** Records `source` as the origin of `part`, of everything inside `part`, and of the states that `part` declares. */
  private setSourceOfAllParts(part: unknown, source: Source): void {
    if (typeof part !== 'object' || part === null) return;
    const { timeline } = this.scope;
    timeline.setDocumentSource(part, source);
    const context = readDeclaredContext(part);
    if (context) timeline.setDocumentSource(context, source);
    for (const inner of Object.values(part)) this.setSourceOfAllParts(inner, source);
  }

  private readPageAndReportErrors(document: JsonMap): PageScaffold {
    return readPageOrSingleNode(document, (error) => this.scope.report({ type: 'page', error }));
  }

  private runAndReportError(type: string, change: () => void): void {
    runOrReport(change, (error) => this.scope.report({ type, error }));
  }
}

/**
 * Whether `source` comes from an input that has sent no request of its own, such as an option in a form. The value of
 * the input may still be sent as part of another request.
 */
function isInputWithoutOwnCall(source: Source): boolean {
  return (
    source instanceof Edit && source.firstTriggeringEditOrSelf.isInputValue && !source.firstTriggeringEditOrSelf.ownCall
  );
}

/** Creates the change that replaces a node of the page. */
function createReplacementChange(
  replacement: NodeReplacement,
  source: Source,
  templates: readonly StoredTemplate[],
): AppliedReplacement {
  const apply = (content: Content) => changePage(content, (page) => replaceNode(page, replacement, templates));
  return { apply, source, document: replacement.widget, replacement };
}

/**
 * Appends the next part of a long list to the page, if `content` has this version of the page. While the components of
 * a new version are loading, the screen still shows the previous version, which must not get the part.
 */
function appendToVersion(content: Content, version: number | undefined, part: PageScaffold): Content {
  if (content.version !== version) return content;
  // Each part contains its nodes, whether another part follows (`loadMore`), and the URL of the next part
  // (`updatePageUrl`).
  const { body, loadMore, updatePageUrl } = part;
  return changePage(content, (page) => copyWith(page, { body: [...page.body, ...body], loadMore, updatePageUrl }));
}

/**
 * Changes the page within the content. If there is no page, or if nothing changes, returns the same `content` object.
 */
function changePage(content: Content, change: (page: PageScaffold) => PageScaffold): Content {
  const page = content.page && change(content.page);
  return page === content.page ? content : { ...content, page };
}

/**
 * Splits replacements into those that are older than `source`, and those that are newer. A new node from `source` may
 * contain outdated copies of the nodes that the newer replacements have replaced.
 *
 * If a newer replacement contains a whole list, the nodes that were later replaced inside this list count as newer, too,
 * even if their own source is older. Otherwise the list would overwrite them when it is applied again.
 */
function splitByAge(
  replacements: readonly AppliedReplacement[],
  source: Source,
  templates: readonly StoredTemplate[],
): { readonly older: readonly AppliedReplacement[]; readonly newer: readonly AppliedReplacement[] } {
  const older: AppliedReplacement[] = [];
  const newer: AppliedReplacement[] = [];
  for (const other of replacements) {
    const { targetNodeId } = other.replacement;
    const isInsideNewer = newer.some(({ replacement }) => findNodeById(replacement.widget, targetNodeId, templates));
    const isNewer = isInsideNewer || !source.reflects(other.source);
    if (isNewer) newer.push(other);
    else older.push(other);
  }
  return { older, newer };
}
