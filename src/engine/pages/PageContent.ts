import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { deepEqual } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import { readDeclaredContext } from '../nodes/node';
import type { StoredTemplate } from '../nodes/templates';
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

/** The latest replacement of a node. */
interface Replacement extends ContentChange {
  readonly source: Source;
  readonly replacement: NodeReplacement;
}

/**
 * The content of a page: its latest document, with all partial updates since. A document that can't be read is reported
 * and changes nothing.
 */
export class PageContent extends ContentStore {
  private latestDocument: LatestDocument = { shownAt: 0, hasAppendedParts: false };
  /** The document of the last visit, which is shown until the page arrives. */
  private cachedDocument: JsonMap | undefined;
  /** The latest replacement of each node, in the order in which they were applied. */
  private replacements: readonly Replacement[] = [];
  /** The contents of alerts above the page. */
  private readonly adoptedContents = new Set<PageContent>();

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
  get isShowingCachedCopy(): boolean {
    return this.latestContent.cachedCopy !== undefined;
  }

  /** The most recent request that returned the page. */
  get latestAnsweredPageRequest(): RoundTrip | undefined {
    return this.latestDocument.latestSource;
  }

  /** Whether further parts of a long list were appended to the page while the shopper scrolled down. */
  get hasAppendedParts(): boolean {
    return this.latestDocument.hasAppendedParts;
  }

  /** Shows the stored page of the last visit until the page arrives. */
  showCachedCopy(document: JsonMap): void {
    this.runOrReport('page', () => {
      this.cachedDocument = document;
      this.setAndDrawWhenLoaded({ cachedCopy: this.readPageAndReport(document) }, document);
    });
  }

  /** Resolves when the stored page of the last visit has been replaced. */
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
  isOlderThan(roundTrip: RoundTrip): boolean {
    return !this.latestAnsweredPageRequest || roundTrip.reflects(this.latestAnsweredPageRequest);
  }

  /**
   * Shows a document as the page. If it equals the latest document, the page usually stays as it is, with everything
   * that was changed on it since. `source` is the request that returned the document. A substitute for the page, such
   * as an error page, has no `source`, so even an older response may replace it.
   */
  showIfDifferentOrOutdated(document: JsonMap, source?: RoundTrip): void {
    const isSameDocument = deepEqual(this.latestDocument.document, document);
    if (isSameDocument && !this.mayEqualDocumentBringNews(source))
      this.latestDocument = { ...this.latestDocument, latestSource: source ?? this.latestDocument.latestSource };
    else this.runOrReport('page', () => this.showPageWithNewerReplacements(document, isSameDocument, source));
  }

  /**
   * Whether to draw a document again although it equals the latest one. This is necessary if the backend's data has
   * changed since the backend first sent this document. Example: "Add" has replaced a node with "1 in the cart", and
   * the shopper has then emptied the cart on another page. Drawing the same document again removes "1 in the cart". The
   * response to a newer search is always drawn.
   */
  private mayEqualDocumentBringNews(source: RoundTrip | undefined): boolean {
    const { firstSource } = this.latestDocument;
    if (!firstSource) return true;
    const isForLaterSearch = source !== undefined && source.reflectsSearchesUntil > firstSource.reflectsSearchesUntil;
    return firstSource.mayMissRecentChange || isForLaterSearch;
  }

  /**
   * Shows a document as the page. The backend may have written it before some nodes were replaced, so these nodes are
   * replaced in the new page again. Example: the page reloads, and the shopper taps "+" meanwhile. The document says "1
   * in the cart", and must show 2.
   */
  private showPageWithNewerReplacements(
    document: JsonMap,
    isSameDocument: boolean,
    source: RoundTrip | undefined,
  ): void {
    // Reading comes first: if the document can't be read, this throws, and everything stays as it is.
    const pageContent = this.readPageOrReuseCachedCopyIfSame(document);
    // A page that reloads stays where the shopper has scrolled it.
    const scrollTarget = isSameDocument ? undefined : { scrollTarget: pageContent.page.initialScrollPosition };
    if (source) {
      this.replacements = this.replacements.filter(
        (other) => !this.doesDocumentSupersedeReplacement(document, source, other),
      );
      this.latestDocument = { ...this.latestDocument, firstSource: source, latestSource: source };
    }
    const shownAt = this.scope.timeline.currentLogicalTime;
    this.latestDocument = { ...this.latestDocument, document, shownAt, hasAppendedParts: false };
    const apply = (content: Content) => ({ ...content, ...pageContent, ...scrollTarget });
    const change = { apply, source: this.latestDocument.firstSource, document, isNewPage: true };
    // A substitute for the page, such as an error page, has no `source`. It is drawn as it is, and the replacements are
    // kept for the next real page.
    this.applyAndDrawWhenLoaded(change, source && this.replacements);
  }

  private readPageOrReuseCachedCopyIfSame(document: JsonMap) {
    const { cachedCopy, version = 0 } = this.latestContent;
    // While the app waits for the first response, it shows the page of the last visit. If the response has the same
    // document, that page keeps its version, so that its nodes stay mounted. With a new version, the nodes would be
    // drawn twice, and parts of the page would load their own content a second time.
    if (cachedCopy && deepEqual(this.cachedDocument, document))
      return { page: cachedCopy, cachedCopy: undefined, version };
    return { page: this.readPageAndReport(document), cachedCopy: undefined, version: version + 1 };
  }

  /**
   * Whether a new document of the page makes the replacement of a node unnecessary, because the backend had already
   * replaced the node when it wrote the document. `documentSource` is the request that returned the document.
   */
  private doesDocumentSupersedeReplacement(
    document: JsonMap,
    documentSource: RoundTrip,
    { source, replacement }: Replacement,
  ): boolean {
    if (!documentSource.reflects(source)) return false;
    if (!isInputWithoutOwnCall(source)) return true;
    // The shopper has chosen an option, and the option's action has replaced the node. No request was made to send this
    // choice, so the backend may not know it. The new node stays until the backend sends a changed version of the old
    // one.
    const findNode = (page?: JsonMap) => page && findNodeById(page, replacement.targetNodeId, this.scope.templates);
    return !deepEqual(findNode(this.latestDocument.document), findNode(document));
  }

  /**
   * Appends the next part of a long list, which loads while the shopper scrolls down. Does nothing if another page has
   * been shown since the request. If the part can't be read, the error is reported, and everything stays as it is.
   */
  appendUnlessPageChanged(document: JsonMap, source: RoundTrip): void {
    if (!this.wasCreatedAfterPageWasShown(source)) return;
    this.runOrReport('page', () => {
      const nextPart = this.readPageAndReport(document);
      this.setSourceOfAllParts(document, source);
      // Until the components of the latest page are loaded, the screen still shows the previous page. `apply` is called
      // for both pages, and must not append the part to the previous one.
      const { version } = this.latestContent;
      const apply = (content: Content) =>
        content.version === version ? changePage(content, (page) => appendPart(page, nextPart)) : content;
      this.applyAndDrawWhenLoaded({ apply, source, document });
      this.latestDocument = { ...this.latestDocument, hasAppendedParts: true };
    });
  }

  /**
   * Returns the response or edit that last replaced a node or one of its ancestors. If the node was never replaced,
   * returns the first request that returned the page. Later requests that returned an equal page don't count, because
   * they didn't redraw the node.
   */
  findEditOrResponseBehindNode(id: string): Source | undefined {
    let latest: Source | undefined = this.latestDocument.firstSource;
    for (const { source, replacement } of this.replacements) {
      const containsNode =
        replacement.targetNodeId === id || findNodeById(replacement.widget, id, this.scope.templates) !== undefined;
      if (containsNode && (!latest || source.reflects(latest))) latest = source;
    }
    return latest;
  }

  /** Whether the edit or request was made after the current page was first shown. */
  wasCreatedAfterPageWasShown({ createdAt }: Source): boolean {
    return createdAt > this.latestDocument.shownAt;
  }

  /**
   * Replaces nodes of the page and of the alerts above it, except those that were already replaced by something newer
   * than `source`. By default, `source` is a new edit, so all nodes are replaced. Returns whether the page looks
   * different now. If so, the tap isn't treated as an accidental double tap.
   */
  replaceNodes(replacements: readonly NodeReplacement[], source: Source = new Edit()): boolean {
    const { firstSource } = this.latestDocument;
    // If the page was reloaded before this late response arrived, the page already has newer nodes.
    if (firstSource && !source.reflects(firstSource)) return false;
    const changes = [this, ...this.adoptedContents].flatMap((content) =>
      replacements.map((replacement) => content.replaceNodeUnlessNewer(replacement, source)),
    );
    return changes.includes(true);
  }

  /** Replaces a node, unless the page has a newer version of it. Returns whether the page has changed. */
  private replaceNodeUnlessNewer(replacement: NodeReplacement, source: Source): boolean {
    const { targetNodeId, widget } = replacement;
    const { templates } = this.scope;
    const previous = this.replacements.find((other) => other.replacement.targetNodeId === targetNodeId);
    if (previous && !source.reflects(previous.source)) return false;
    const pageBefore = this.latestPage;
    this.runOrReport(String(widget.type), () => {
      // Components read the source of their node while they are drawn, so it is set before that.
      this.setSourceOfAllParts(widget, source);
      const apply = (content: Content) => changePage(content, (page) => replaceNode(page, replacement, templates));
      const change: Replacement = { apply, source, document: widget, replacement };
      const others = this.replacements.filter((other) => other !== previous);
      // The new node may be a whole list. If some nodes in it are older than their replacements on the page, these
      // replacements are applied again.
      const newer = findReplacementsToApplyAfter(source, others, templates);
      const older = others.filter((other) => !newer.includes(other));
      this.applyAndDrawWhenLoaded(change, newer);
      this.replacements = [...older, change, ...newer];
    });
    return this.latestPage !== pageBefore;
  }

  /**
   * Restores nodes after a request has failed, and forgets that they were ever replaced. Otherwise the restored nodes
   * would also overwrite the nodes of a page that was requested earlier but arrives later.
   */
  showFallbackNodesUntilNextPage(fallbacks: readonly NodeReplacement[], source: RoundTrip): void {
    this.replaceNodes(fallbacks, source);
    this.replacements = this.replacements.filter((other) => other.source !== source);
  }

  /**
   * Takes in nodes that are drawn above the page but aren't part of its document, such as an alert. Partial updates
   * reach them until `end` is called.
   */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.showIfDifferentOrOutdated({ body }, this.latestDocument.firstSource);
    this.adoptedContents.add(content);
    return { content, end: () => void this.adoptedContents.delete(content) };
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    // The target must be a new object, because the page only scrolls when the object changes.
    this.setAndDrawWhenLoaded({ scrollTarget: { ...scrollTarget } });
  }

  setCoveredByOtherPage(isCoveredByOtherPage: boolean): void {
    this.setAndDrawWhenLoaded({ paused: isCoveredByOtherPage });
  }

  showPlaceholder(document: JsonMap): void {
    this.runOrReport('page', () => this.setAndDrawWhenLoaded({ placeholder: this.readPageAndReport(document) }));
  }

  removePlaceholder(): void {
    this.setAndDrawWhenLoaded({ placeholder: undefined });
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

  private runOrReport(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}

/**
 * Whether the source is a control's value that has no request of its own. Other requests may still include the value.
 */
function isInputWithoutOwnCall(source: Source): boolean {
  return source instanceof Edit && source.originalEdit.isInputValue && !source.originalEdit.ownCall;
}

/**
 * Appends a part to the end of a page. The part's `loadMore` and `updatePageUrl` say whether there is a next part, and
 * where to load it.
 */
function appendPart(page: PageScaffold, { body, loadMore, updatePageUrl }: PageScaffold): PageScaffold {
  return copyWith(page, { body: [...page.body, ...body], loadMore, updatePageUrl });
}

/** Changes the page within the content. Returns the same object if there is no page, or if it stays the same. */
function changePage(content: Content, change: (page: PageScaffold) => PageScaffold): Content {
  const page = content.page && change(content.page);
  return page === content.page ? content : { ...content, page };
}

/**
 * Returns the replacements that must be applied again after a new one from `source`, because the new node may contain
 * older versions of other nodes. These are all replacements that are newer than `source`. If one of them replaces a
 * list, it overwrites the nodes in that list, so all later replacements of these nodes are included, too.
 */
function findReplacementsToApplyAfter(
  source: Source,
  replacements: readonly Replacement[],
  templates: readonly StoredTemplate[],
): readonly Replacement[] {
  const newer: Replacement[] = [];
  for (const other of replacements) {
    const { targetNodeId } = other.replacement;
    const isInsideNewer = newer.some(({ replacement }) => findNodeById(replacement.widget, targetNodeId, templates));
    if (isInsideNewer || !source.reflects(other.source)) newer.push(other);
  }
  return newer;
}
