import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import type { QueueEntry } from '../actions/queueEntry';
import type { NodeScope } from '../nodes/nodeScope';
import { isTextFieldFocused } from '../overlays/focus';
import { loadVisibleThenUnseenComponents } from './loadComponents';
import type { PageContent } from './PageContent';

export interface PlaceholderOptions extends Pick<NodeScope, 'components' | 'report'> {
  /** Returns the document to show while a request is slow, or undefined for requests that run in the background. */
  loadPlaceholder(call: ActionCall): Promise<JsonMap | undefined>;
}

/** The minimum time for which a placeholder covers a page, so that the placeholder doesn't just flash. */
const minPlaceholderMs = 300;

interface ShownPlaceholder {
  readonly document: JsonMap;
  /** The slow request for which the placeholder is shown. */
  readonly entry: QueueEntry;
  /** The earliest time at which the placeholder may disappear, as a value of `performance.now()`. */
  readonly minShownUntil: number;
}

/** The placeholder that covers a page while a request is slow. */
export class Placeholder {
  private shown: ShownPlaceholder | undefined;

  constructor(
    private readonly content: PageContent,
    /** Returns the requests that the page waits for. */
    private readonly findPendingCalls: () => readonly QueueEntry[],
    private readonly options: PlaceholderOptions,
  ) {}

  /**
   * Loads the placeholder for a slow request, and then shows it if the response still hasn't arrived and the shopper
   * isn't typing.
   */
  async loadAndShowIfStillUseful(entry: QueueEntry): Promise<void> {
    // If the page shows the cached copy from the last visit, the shopper learns more from this copy than from a
    // placeholder.
    if (this.content.isShowingCachedCopy) return;
    try {
      const document = await this.options.loadPlaceholder(entry.call);
      await loadVisibleThenUnseenComponents(this.options, document);
      const isStillPending = this.findPendingCalls().includes(entry);
      if (document && isStillPending && !wouldInterruptTyping(entry, this.content))
        this.showOrExtendForSlowRequest(document, entry);
    } catch (error) {
      this.options.report({ type: 'page', error });
    }
  }

  private showOrExtendForSlowRequest(document: JsonMap, entry: QueueEntry): void {
    // If the same placeholder is already on the screen, it now stays until this request has a response.
    if (this.shown && deepEqual(document, this.shown.document)) {
      this.shown = { ...this.shown, entry };
      return;
    }
    // If there is no page yet, the placeholder has no minimum time, so that the first page appears without a delay.
    const minShownUntil = this.content.latestPage ? performance.now() + minPlaceholderMs : 0;
    this.shown = { document, entry, minShownUntil };
    this.content.showPlaceholder(document);
  }

  /**
   * Removes the placeholder when it has been visible long enough, unless the page still needs it, for example for
   * another slow request. Call this after each response, and when the shopper returns to the page.
   */
  removeAfterMinTimeUnlessNeeded(): void {
    if (!this.shown || isStillNeeded(this.content, this.findPendingCalls(), this.shown.entry)) return;
    const remainingMs = this.shown.minShownUntil - performance.now();
    if (remainingMs > 0) {
      // When the timer fires, the page may need the placeholder again, so the whole method runs once more.
      setTimeout(() => this.removeAfterMinTimeUnlessNeeded(), remainingMs);
      return;
    }
    this.shown = undefined;
    this.content.removePlaceholder();
  }
}

/**
 * Whether the shopper is typing while the page updates itself. A placeholder would close the keyboard, and the next
 * letters would be lost.
 */
function wouldInterruptTyping({ call }: QueueEntry, { latestPage }: PageContent): boolean {
  const isSelfUpdate = latestPage !== undefined && !call.edit;
  return isSelfUpdate && isTextFieldFocused();
}

/** Whether the placeholder must stay. `entry` is the request for which it was shown. */
function isStillNeeded(
  { latestPage, isCoveredByOtherPage }: PageContent,
  pendingCalls: readonly QueueEntry[],
  entry: QueueEntry,
): boolean {
  // If the first page hasn't loaded yet, the placeholder is the only thing to show.
  if (!latestPage) return true;
  // The page that covers this one may still be sliding in. Keep the placeholder, so that the shopper doesn't see the
  // old content of this page in the meantime.
  if (isCoveredByOtherPage) return true;
  // Keep the placeholder while its own request is pending. Also keep it while another request is pending, unless that
  // request has an empty `skeleton`: the page stays visible during such a request.
  return pendingCalls.some((pending) => pending === entry || pending.call.skeleton !== '');
}
