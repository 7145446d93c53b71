import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import type { QueueEntry } from '../actions/queueEntry';
import type { NodeScope } from '../nodes/nodeScope';
import { isTyping } from '../overlays/focus';
import { loadVisibleComponentsFirst } from './loadComponents';
import type { PageContent } from './PageContent';

export interface PlaceholderOptions extends Pick<NodeScope, 'components' | 'report'> {
  /** Returns the document to show while a request is slow, or undefined for requests that run in the background. */
  loadPlaceholder(call: ActionCall): Promise<JsonMap | undefined>;
}

/** The minimum time for which a placeholder covers a page. A shorter time would make it flash. */
const minPlaceholderMs = 300;

/** The placeholder that covers a page while a request is slow. */
export class Placeholder {
  /** The request for which the placeholder is shown. */
  private shownFor: QueueEntry | undefined;
  private minShownUntil = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private document: JsonMap | undefined;

  constructor(
    private readonly content: PageContent,
    /** Returns the requests that the page waits for. */
    private readonly findPendingCalls: () => readonly QueueEntry[],
    private readonly options: PlaceholderOptions,
  ) {}

  async showUnlessAnswered(entry: QueueEntry): Promise<void> {
    if (this.content.showsRememberedPage) return;
    try {
      const document = await this.options.loadPlaceholder(entry.call);
      await loadVisibleComponentsFirst(this.options, document);
      const isStillPending = this.findPendingCalls().includes(entry);
      if (!document || !isStillPending) return;
      // A page that updates itself doesn't show a placeholder while the shopper is typing: the keyboard would close,
      // and the next letters would be lost.
      const isSelfUpdate = this.content.latestPage !== undefined && !entry.call.edit;
      if (isSelfUpdate && isTyping()) return;
      this.shownFor = entry;
      const isAlreadyShown = deepEqual(document, this.document);
      if (isAlreadyShown) return;
      this.document = document;
      this.minShownUntil = this.content.latestPage ? performance.now() + minPlaceholderMs : 0;
      this.content.showPlaceholder(document);
    } catch (error) {
      this.options.report({ type: 'page', error });
    }
  }

  /**
   * Removes the placeholder, unless the page still waits for another request or has nothing to show. Call this after
   * each response, and when the shopper returns to the page.
   *
   * If the shopper has been taken to another page, the placeholder stays, because that page may still be sliding in.
   */
  removeUnlessNeeded(): void {
    const { latestPage, isCoveredByOtherPage } = this.content;
    if (!this.document || !latestPage || isCoveredByOtherPage) return;
    const pendingCalls = this.findPendingCalls();
    if (this.shownFor && pendingCalls.includes(this.shownFor)) return;
    // The placeholder stays for another slow request, unless that request asks for no placeholder.
    this.shownFor = pendingCalls.findLast(({ call }) => call.skeleton !== '');
    if (this.shownFor) return;
    this.cancelRemoval();
    const remainingMs = this.minShownUntil - performance.now();
    if (remainingMs > 0) {
      this.timer = setTimeout(() => this.removeUnlessNeeded(), remainingMs);
    } else {
      this.document = undefined;
      this.content.removePlaceholder();
    }
  }

  /** Call this when the page closes. */
  cancelRemoval(): void {
    clearTimeout(this.timer);
  }
}
