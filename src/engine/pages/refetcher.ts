import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import { areSeparateSearches, type QueueEntry } from '../actions/queueEntry';
import type { RequestValues } from '../actions/requestValues';
import { emptyResult, isUnansweredOrUnreadable } from '../actions/response';
import { roles } from '../actions/roles';
import { RoundTrip, type Source } from '../state/timeline';
import type { PageContent } from './PageContent';

/**
 * Repeats requests whose result is missing on the page.
 *
 * There are two kinds. The result of a search, a sort order or a filter was overwritten by another response, such as a
 * reload of the page. Or a part of the page that loads by itself got no response.
 */
export class Refetcher {
  private entries: readonly QueueEntry[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: RequestValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  trackAndRepeatRefusedSearches(entry: QueueEntry): void {
    const { call } = entry;
    // Earlier searches that were refused are repeated, because they may succeed together with the new one: "size:
    // large" may exist only with "colour: red". A repeated search doesn't repeat others, or two refused searches would
    // repeat each other forever.
    if (isSearch(entry) && !call.isRefetch)
      void this.refetchSearchesStillWanted(this.entries.filter((other) => this.hasFailedWithoutContent(other)));
    if (isSearch(entry) || call.retry) this.entries = [...this.entries, entry];
  }

  /** Call this when a response has arrived, before the page is drawn with it. */
  forgetAnsweredOrRefetchAfterRefusal(entry: QueueEntry): void {
    const isMissing = this.hasFailedWithoutContent(entry);
    if (isSearch(entry)) this.handleSearchAnswer(entry, isMissing);
    else if (!isMissing) this.forget([entry]);
  }

  private handleSearchAnswer(entry: QueueEntry, isMissing: boolean): void {
    const { call, answer, isReplaced } = entry;
    if (isReplaced) return;
    if (!isMissing) this.forget(this.entries.filter((other) => isReplacedBy(other, entry)));
    if (!answer || isUnansweredOrUnreadable(answer)) return;
    call.edit?.noteSearchResultAndRollBackIfRefused(isMissing);
    // The search was refused, so its control has gone back to the previous value. Searches of other controls that
    // contained the refused value are repeated.
    const wasRolledBack = isMissing && !this.isStillSelected(call);
    if (wasRolledBack)
      void this.refetchSearchesStillWanted(this.entries.filter((other) => this.isStillSelected(other.call)));
  }

  /** Whether the response contained nothing to show. If so, the request is sent again when the network may be back. */
  hasFailedWithoutContent(entry: QueueEntry): boolean {
    const { answer, isReplaced } = entry;
    if (isReplaced) return true;
    if (!answer || answer.outcome === 'done') return false;
    // The backend has answered that this part of the page doesn't exist, so it isn't requested again.
    if (answer.outcome === 'missing' && !isSearch(entry)) return false;
    return !answer.render && answer.partialUpdates.length === 0;
  }

  /**
   * Call this when the response to `latest` has changed the page. Repeats the searches whose results this response has
   * overwritten.
   */
  refetchOverwritten(latest: QueueEntry): void {
    const wanted: QueueEntry[] = [];
    for (const entry of this.entries.filter(isSearch)) {
      const next = this.decideAboutSearch(entry, latest);
      if (next === 'repeat') wanted.push(entry);
      if (next === 'forget') this.forget([entry]);
    }
    void this.refetchSearchesStillWanted(wanted);
  }

  /** Decides what to do with a search after the response to `latest` has changed the page. */
  private decideAboutSearch(entry: QueueEntry, latest: QueueEntry): 'repeat' | 'keep' | 'forget' {
    const showsLaterSearch = this.sourcesShownInsteadOf(entry).every((source) => isFromLaterSearch(source, entry));
    if (showsLaterSearch) return 'forget';
    if (!this.isOverwritten(entry)) return 'keep';
    if (entry === latest || this.isStillSelected(entry.call)) return 'repeat';
    // The control has a newer value. If the backend refuses the newer value, the control returns to the value of this
    // search, so the search is kept.
    if (this.entries.some((other) => isReplacedBy(entry, other))) return 'keep';
    // No control has the value of this search, so a button started it. If the page has refreshed itself, the search is
    // repeated to show its result again. If the shopper has loaded another page, the search is dropped.
    const { role } = latest.call;
    if (role === 'refresh' && isSafeToRefetch(entry)) return 'repeat';
    return roles[role].loadsPage ? 'forget' : 'keep';
  }

  /** Call this when the network may be back. */
  refetchMissing(): void {
    const missing = this.entries.filter((entry) => this.hasFailedWithoutContent(entry));
    void this.refetchSearchesStillWanted(missing);
    const parts = missing.filter((entry) => !isSearch(entry));
    this.forget(parts);
    // If another page has arrived since, it has requested its parts itself.
    const wanted = parts.filter(({ roundTrip }) => this.content.happenedOnCurrentPage(roundTrip));
    for (const retry of new Set(wanted.map(({ call }) => call.retry))) retry?.();
  }

  /** Repeats searches. A search without a result is repeated only if its control still has the same value. */
  async refetchSearchesStillWanted(entries: readonly QueueEntry[]): Promise<void> {
    const wanted = this.entries
      .filter((entry) => entries.includes(entry) && isSearch(entry))
      .map((entry) => ({ entry, wasSelected: this.isStillSelected(entry.call) }))
      .filter(({ entry, wasSelected }) => wasSelected || !this.hasFailedWithoutContent(entry));
    this.forget(wanted.map(({ entry }) => entry));
    // Repeated searches contain the values of all controls. These may be unmounted and mounted again right now, so the
    // requests wait one microtask. If a control hasn't come back by then, another page has taken its place.
    await undefined;
    for (const { entry, wasSelected } of wanted) {
      const isControlGone = wasSelected && !this.isStillSelected(entry.call);
      if (!isControlGone) this.run({ ...entry.call.repeat(), skeleton: '', isRefetch: true });
    }
  }

  private forget(entries: readonly QueueEntry[]): void {
    this.entries = this.entries.filter((entry) => !entries.includes(entry));
  }

  /**
   * Returns the sources of the content that the result of this search will replace. Until the response arrives, the
   * result may replace the whole page, so the page's source is returned.
   */
  private sourcesShownInsteadOf(entry: QueueEntry): readonly (Source | undefined)[] {
    const { answer } = entry;
    const mayBeWholePage = !answer || answer.render || this.hasFailedWithoutContent(entry);
    return this.content.sourcesOfPageOrNodes(mayBeWholePage ? undefined : answer.partialUpdates);
  }

  /** Whether the result of the search was overwritten by a response that doesn't reflect the search. */
  private isOverwritten(entry: QueueEntry): boolean {
    if (this.hasFailedWithoutContent(entry) || entry.isUnsent) return false;
    const { roundTrip } = entry;
    const { searchedAt = 0 } = roundTrip;
    return this.sourcesShownInsteadOf(entry).some(
      (source) => source instanceof RoundTrip && source.coversSearchesUntil < searchedAt && !roundTrip.reflects(source),
    );
  }

  /** Whether the control still has the value for which the request was sent. */
  private isStillSelected({ edit }: ActionCall): boolean {
    return edit !== undefined && this.inputValues.editsOfInputs.includes(edit);
  }
}

/** Whether the same control has started a later search. */
function isReplacedBy(entry: QueueEntry, later: QueueEntry): boolean {
  return (
    isFromLaterSearch(later.roundTrip, entry) &&
    entry.call.control === later.call.control &&
    !areSeparateSearches(entry.call, later.call)
  );
}

function isSearch({ roundTrip }: QueueEntry): boolean {
  return roundTrip.searchedAt !== undefined;
}

function isFromLaterSearch(source: Source | undefined, { roundTrip: { searchedAt = 0 } }: QueueEntry): boolean {
  return source instanceof RoundTrip && source.coversSearchesUntil > searchedAt;
}

/**
 * Whether the response only replaces parts of the page. If it also showed a message, repeating the search would show
 * that message again.
 */
function isSafeToRefetch({ answer }: QueueEntry): boolean {
  if (!answer) return true;
  const { render, partialUpdates, cacheKey, ...rest } = answer;
  return (render !== undefined || partialUpdates.length > 0) && deepEqual({ ...emptyResult, ...rest }, emptyResult);
}
