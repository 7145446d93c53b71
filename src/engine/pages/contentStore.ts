import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { NodeScope } from '../nodes/nodeScope';
import { type Listener, Listeners } from '../state/listeners';
import type { RoundTrip, Source } from '../state/timeline';
import { loadVisibleComponentsFirst } from './loadComponents';
import type { Content } from './pageScaffold';

/** One change of a page's content. */
export interface ContentChange {
  /**
   * Returns the changed content, or the same object if nothing changes. Called again whenever an earlier change is
   * inserted, because its components were loaded later than those of this change.
   */
  readonly apply: (content: Content) => Content;
  /** The edit or the response that has made the change. */
  readonly source?: Source | undefined;
  /** The document of the new page or node. The change is drawn when the components in it are loaded. */
  readonly document?: JsonMap | undefined;
  /** Whether `document` is a whole page. If so, the change replaces everything that earlier changes have drawn. */
  readonly isNewPage?: boolean;
  /** Resolves when the components in `document` are loaded and drawn. Undefined before and after that. */
  codeLoading?: Promise<void> | undefined;
}

/**
 * Holds the latest content of a page, and the content on the screen. The screen lacks those changes whose components
 * are still loading, but shows later changes that are ready.
 */
export class ContentStore {
  /** The content with all changes. */
  protected latestContent: Content = {};
  /** The content on the screen. */
  private drawnContent = this.latestContent;
  /** The changes since the oldest one whose components are still loading. */
  private changes: readonly ContentChange[] = [];
  /** The content before the first of `changes`. */
  private contentBeforeChanges = this.latestContent;
  /** The change that has brought the page on the screen. */
  private drawnPage: ContentChange | undefined;
  private readonly listeners = new Listeners();

  constructor(
    protected readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report' | 'timeline'>,
    /**
     * Called just before a new page is drawn. `isSame` tells whether its document equals that of the page on the
     * screen. `wasRemembered` tells whether the stored page of the last visit was on the screen until then.
     */
    private readonly onNewPage: (isSame: boolean, wasRemembered: boolean) => void,
  ) {}

  readonly current = (): Content => this.drawnContent;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Changes some values of the content. They are drawn when the components in `document` are loaded. */
  protected setAndDrawWhenLoaded(values: Partial<Content>, document?: JsonMap): void {
    this.applyAndDrawWhenLoaded({ apply: (content) => ({ ...content, ...values }), document });
  }

  /**
   * Applies a change, and draws it when its components are loaded. `newerChanges` were applied before, but are newer.
   * They are applied again, because the change may have overwritten them.
   */
  protected applyAndDrawWhenLoaded(change: ContentChange, newerChanges: readonly ContentChange[] = []): void {
    const changed = change.apply(this.latestContent);
    // The page doesn't contain the node to change, so no newer change was overwritten either.
    if (changed === this.latestContent) return;
    this.latestContent = applyAll(changed, newerChanges);
    this.changes = [...this.changes, change, ...newerChanges];
    const loading = loadVisibleComponentsFirst(this.scope, change.document);
    if (!loading) {
      this.drawChangesWithLoadedComponents(change.source);
      return;
    }
    change.codeLoading = loading.then(() => {
      change.codeLoading = undefined;
      this.drawChangesWithLoadedComponents(change.source);
    });
  }

  /**
   * Returns a promise that resolves when the response of this request is on the screen, or undefined if it already is.
   */
  waitUntilDrawn(roundTrip: RoundTrip): Promise<void> | undefined {
    return this.changes.find(({ source, codeLoading }) => source === roundTrip && codeLoading)?.codeLoading;
  }

  /** Draws the page again. `source` is the edit or response that has made the change for which it is drawn. */
  private drawChangesWithLoadedComponents(source: Source | undefined): void {
    const newPage = this.changes.findLast((change) => change.isNewPage && hasLoadedComponents(change));
    if (newPage) this.switchToPage(newPage);
    // With all changes on the screen, later ones are based on the latest content. Its nodes stay the same objects, so
    // that only changed nodes are drawn again.
    if (this.changes.every(hasLoadedComponents)) {
      this.contentBeforeChanges = this.latestContent;
      this.changes = [];
    }
    this.drawnContent = applyAll(this.contentBeforeChanges, this.changes.filter(hasLoadedComponents));
    const pageSource = this.drawnPage?.source;
    this.scope.timeline.drawWithSource(source ?? pageSource, pageSource, () => this.listeners.notify());
  }

  /**
   * Makes a new page the one on the screen. Drops the changes before it that are still loading, because the new page
   * replaces them.
   */
  private switchToPage(newPage: ContentChange): void {
    const end = this.changes.indexOf(newPage) + 1;
    const loadedChanges = this.changes.slice(0, end).filter(hasLoadedComponents);
    this.contentBeforeChanges = applyAll(this.contentBeforeChanges, loadedChanges);
    this.changes = this.changes.slice(end);
    const isSame = deepEqual(newPage.document, this.drawnPage?.document);
    this.drawnPage = newPage;
    this.onNewPage(isSame, this.drawnContent.remembered !== undefined);
  }
}

function hasLoadedComponents({ codeLoading }: ContentChange): boolean {
  return codeLoading === undefined;
}

function applyAll(content: Content, changes: readonly ContentChange[]): Content {
  return changes.reduce((changed, { apply }) => apply(changed), content);
}
