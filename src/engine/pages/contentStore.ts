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
    this.drawWhenCodeLoaded(change);
  }

  /** Draws a change at once, or when its components are loaded. */
  private drawWhenCodeLoaded(change: ContentChange): void {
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
    if (newPage) this.notifyAndMakePageTheBase(newPage);
    if (this.changes.every(this.isLoaded)) {
      // `latestContent` already contains every change. Applying the changes again would create new objects for the
      // replaced nodes, and React would draw these nodes again.
      this.baseContent = this.latestContent;
      this.changes = [];
    }
    this.drawnContent = applyAll(this.baseContent, this.changes.filter(this.isLoaded));
    this.letListenersDrawWithSource(source);
  }

  /** Announces a new page that is about to be drawn, and makes it the content to which later changes are applied. */
  private notifyAndMakePageTheBase(newPage: ContentChange): void {
    const isSameDocument = deepEqual(newPage.document, this.drawnPage?.document);
    const wasCachedCopy = this.drawnContent.cachedCopy !== undefined;
    this.drawnPage = newPage;
    this.onNewPage(isSameDocument, wasCachedCopy);
    this.mergeChangesUpTo(newPage);
  }

  /**
   * Moves a new page, and the changes before it, from `changes` to `baseContent`. Drops earlier changes whose components
   * are still loading, because the new page replaces the content that these changes were meant for.
   */
  private mergeChangesUpTo(newPage: ContentChange): void {
    const end = this.changes.indexOf(newPage) + 1;
    const loadedChanges = this.changes.slice(0, end).filter(this.isLoaded);
    this.baseContent = applyAll(this.baseContent, loadedChanges);
    this.changes = this.changes.slice(end);
  }

  /** Makes React draw the content. The nodes that are drawn now come from `source` or, without it, from the page. */
  private letListenersDrawWithSource(source: Source | undefined): void {
    // Nodes that are drawn later, for example when the shopper opens a tray, come from the page.
    const pageSource = this.drawnPage?.source;
    this.scope.timeline.drawWithSource(source ?? pageSource, pageSource, () => this.listeners.notify());
  }

  private readonly isLoaded = (change: ContentChange): boolean => !this.loading.has(change);
}

function applyAll(content: Content, changes: readonly ContentChange[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}
