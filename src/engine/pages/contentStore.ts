import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { NodeScope } from '../nodes/nodeScope';
import { type Listener, Listeners } from '../state/listeners';
import type { RoundTrip, Source } from '../state/timeline';
import { loadVisibleThenUnseenComponents } from './loadComponents';
import type { Content } from './pageScaffold';

/** One change of a page's content. */
export interface ContentChange {
  /**
   * Returns the changed content, or the same object if nothing changes. This function may run more than once: if an
   * earlier change is still loading its components, this change is drawn first. When the earlier change is ready, both
   * are applied again, in their original order.
   */
  readonly apply: (content: Content) => Content;
  /** The edit or response that caused the change. */
  readonly source?: Source | undefined;
  /** The document of the new page or node. It is drawn as soon as its components are loaded. */
  readonly document?: JsonMap | undefined;
  /** Whether `document` is a whole page. If so, the change replaces everything that earlier changes have drawn. */
  readonly isNewPage?: boolean;
}

/**
 * Content, and the changes made since. Each change is applied to the content when the components that the change needs
 * have loaded.
 */
interface ContentToDraw {
  readonly baseContent: Content;
  readonly changes: readonly ContentChange[];
}

/**
 * Holds the latest content of a page, and the content on the screen. While the components of a change are loading, the
 * screen doesn't show this change, but it already shows later changes that are ready.
 *
 * Example: a response replaces node A, whose component must be loaded first, and the next response replaces node B.
 * `latestContent` has both new nodes at once. `drawnContent` first has only the new B, and gets the new A as soon as
 * its component is loaded.
 */
export class ContentStore {
  /** The newest content, including changes that aren't on the screen yet. */
  protected latestContent: Content = {};
  /** The content on the screen. */
  private drawnContent = this.latestContent;
  /**
   * The changes made since `baseContent`. They become part of `baseContent` when the components of all these changes
   * have loaded, or when a new page replaces the content.
   */
  private changes: readonly ContentChange[] = [];
  /** The content before any of the `changes` are applied. */
  private baseContent = this.latestContent;
  /** The changes whose components are still loading. Each promise resolves when the change is on the screen. */
  private readonly loading = new Map<ContentChange, Promise<void>>();
  /** The latest change that has drawn a whole page, and not only single nodes. */
  private drawnPage: ContentChange | undefined;
  private readonly listeners = new Listeners();

  constructor(
    protected readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /**
     * Called just before a new page is drawn. `isSameDocument` tells whether the new document equals the one on the
     * screen. `wasCachedCopy` tells whether the screen still showed the cached copy from the last visit.
     */
    private readonly onNewPage: (isSameDocument: boolean, wasCachedCopy: boolean) => void,
  ) {}

  readonly current = (): Content => this.drawnContent;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Changes some values of the content, and draws them when the components in `document` are loaded. */
  protected setValuesAndDrawWhenLoaded(values: Partial<Content>, document?: JsonMap): void {
    this.applyNowAndDrawWhenLoaded({ apply: (content) => ({ ...content, ...values }), document });
  }

  /**
   * Applies a change to `latestContent` at once, then applies `newerChanges` again on top of it. The result is drawn as
   * soon as the components of the change are loaded.
   *
   * Example: a response replaces a list, but the shopper has changed an amount in this list since the request. The new
   * list still has the old amount, so the shopper's change must be applied again.
   */
  protected applyNowAndDrawWhenLoaded(change: ContentChange, newerChanges: readonly ContentChange[] = []): void {
    const changed = change.apply(this.latestContent);
    // If nothing has changed, there is nothing to draw. Example: the page doesn't contain the node to replace.
    if (changed === this.latestContent) return;
    this.latestContent = applyAll(changed, newerChanges);
    // `changes` may now contain a newer change twice. That is harmless: replacing a node twice by the same new node
    // gives the same content.
    this.changes = [...this.changes, change, ...newerChanges];
    this.drawWhenLoaded(change);
  }

  /** Draws a change at once, or when its components are loaded. */
  private drawWhenLoaded(change: ContentChange): void {
    const loadingCode = loadVisibleThenUnseenComponents(this.scope, change.document);
    if (!loadingCode) {
      this.draw(change.source);
      return;
    }
    const drawing = loadingCode.then(() => {
      this.loading.delete(change);
      this.draw(change.source);
    });
    this.loading.set(change, drawing);
  }

  /**
   * Returns a promise that resolves when the response of this request is on the screen, or undefined if it already is.
   */
  waitUntilDrawn(roundTrip: RoundTrip): Promise<void> | undefined {
    const change = this.changes.find((other) => other.source === roundTrip && this.loading.has(other));
    return change && this.loading.get(change);
  }

  /**
   * Draws the content with all changes whose components are loaded. `source` is the edit or response that caused the
   * change whose components have just been loaded.
   */
  private draw(source: Source | undefined): void {
    const newPage = this.changes.findLast((change) => change.isNewPage && this.isLoaded(change));
    const previousPage = this.drawnPage;
    this.drawnPage = newPage ?? previousPage;
    // Notify before `drawnContent` changes, because the listener is told whether the screen still showed a cached copy.
    if (newPage) this.notifyBeforeNewPage(newPage, previousPage);
    const { baseContent, changes } = this.mergeFinishedChanges(newPage);
    this.baseContent = baseContent;
    this.changes = changes;
    this.drawnContent = applyAll(baseContent, changes.filter(this.isLoaded));
    // Nodes drawn now get the source of this change. Nodes drawn later, for example when the shopper opens a tray, get
    // the source of the page.
    const pageSource = this.drawnPage?.source;
    const changeSource = source ?? pageSource;
    this.scope.timeline.drawWithSource(changeSource, pageSource, () => this.listeners.notify());
  }

  private notifyBeforeNewPage(newPage: ContentChange, previousPage: ContentChange | undefined): void {
    const isSameDocument = deepEqual(newPage.document, previousPage?.document);
    this.onNewPage(isSameDocument, this.drawnContent.cachedCopy !== undefined);
  }

  /**
   * Returns the new values of `baseContent` and `changes`. Finished changes move from `changes` to `baseContent`. But
   * if a change is still loading, all changes made after the latest page stay in `changes`, so that they can be applied
   * again in their original order.
   *
   * `newPage` is the latest page that has loaded but isn't on the screen yet, if there is one.
   */
  private mergeFinishedChanges(newPage: ContentChange | undefined): ContentToDraw {
    // `laterChanges` are the changes made after the new page. If there is no new page, these are all changes.
    const laterChangesStart = newPage ? this.changes.indexOf(newPage) + 1 : 0;
    const changesUpToNewPage = this.changes.slice(0, laterChangesStart);
    const laterChanges = this.changes.slice(laterChangesStart);
    // If the components of all `laterChanges` have loaded, use `latestContent`, which already contains every change.
    // Applying the changes again would create new objects for the replaced nodes, and React would draw these nodes
    // again.
    if (laterChanges.every(this.isLoaded)) return { baseContent: this.latestContent, changes: [] };
    // Drop each change that came before the new page if the components of the change are still loading. The new page
    // replaces the content that the change was meant for.
    const finishedChanges = changesUpToNewPage.filter(this.isLoaded);
    return { baseContent: applyAll(this.baseContent, finishedChanges), changes: laterChanges };
  }

  private readonly isLoaded = (change: ContentChange): boolean => !this.loading.has(change);
}

function applyAll(content: Content, changes: readonly ContentChange[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}
