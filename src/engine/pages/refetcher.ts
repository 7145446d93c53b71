import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import { areSeparateSearches, type QueueEntry } from '../actions/queueEntry';
import type { RequestValues } from '../actions/requestValues';
import { type ActionResult, emptyResult, isUnansweredOrUnreadable } from '../actions/response';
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
  /** The searches whose results the page shows, or would show if the backend refused later ones. */
  private searches: readonly QueueEntry[] = [];
  /** The requests for parts of the page that have failed. */
  private failedParts: readonly QueueEntry[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: RequestValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  /**
   * Call this for each new request. With a new search, earlier searches that were refused are repeated, because they may
   * succeed together with it: "size: large" may exist only with "colour: red".
   */
  trackSearchAndRepeatRefusedOnes(entry: QueueEntry): void {
    if (!isSearch(entry)) return;
    // A repeated search doesn't repeat others, or two refused searches would repeat each other forever.
    if (!entry.call.isRefetch) void this.repeatSearches(this.searches.filter(hasEndedWithoutContent));
    this.searches = [...this.searches, entry];
  }

  /** Call this when a response has arrived, before the page is drawn with it. */
  noteResultOrRepeatOthers(entry: QueueEntry, answer: ActionResult): void {
    if (isSearch(entry)) this.noteSearchResultOrRepeatOthers(entry, answer);
    else if (entry.call.retry && hasEndedWithoutContent(entry)) this.failedParts = [...this.failedParts, entry];
  }

  private noteSearchResultOrRepeatOthers(entry: QueueEntry, answer: ActionResult): void {
    if (entry.isReplaced) return;
    const { call } = entry;
    const hasResult = !hasEndedWithoutContent(entry);
    // From now on, the control can no longer return to one of its earlier values.
    if (hasResult) this.forget(this.searches.filter((earlier) => isReplacedBy(earlier, entry)));
    // Without a readable response, it is unknown whether the backend accepts the search.
    if (isUnansweredOrUnreadable(answer)) return;
    call.edit?.noteSearchResultAndRollBackIfRefused(!hasResult);
    // The control has returned to its previous value. Searches of other controls that contained the refused value are
    // repeated without it.
    const wasRolledBack = !hasResult && !this.isStillSelected(entry);
    if (wasRolledBack) void this.repeatSearches(this.searches.filter((other) => this.isStillSelected(other)));
  }

  /**
   * Call this when the response to `latest` has changed the page. Repeats the searches whose results this response has
   * overwritten.
   */
  repeatOverwrittenSearches(latest: QueueEntry): void {
    const decisions = new Map(this.searches.map((search) => [search, this.decideAboutSearch(search, latest)]));
    const findSearches = (decision: 'repeat' | 'forget') =>
      this.searches.filter((search) => decisions.get(search) === decision);
    this.forget(findSearches('forget'));
    void this.repeatSearches(findSearches('repeat'));
  }

  private decideAboutSearch(search: QueueEntry, latest: QueueEntry): 'repeat' | 'keep' | 'forget' {
    const sources = this.findSourcesShownInsteadOf(search);
    const showsOnlyLaterSearches = sources.every((source) => isFromLaterSearch(source, search));
    if (showsOnlyLaterSearches) return 'forget';
    const isOverwritten = sources.some((source) => hasOverwritten(source, search));
    return isOverwritten ? this.decideAboutOverwrittenSearch(search, latest) : 'keep';
  }

  /** Decides what to do with a search whose result was overwritten by the response to `latest`, or by an earlier one. */
  private decideAboutOverwrittenSearch(search: QueueEntry, latest: QueueEntry): 'repeat' | 'keep' | 'forget' {
    // The page must show the result for what is selected in its controls.
    if (search === latest || this.isStillSelected(search)) return 'repeat';
    // The control has a newer value. If the backend refuses the newer value, the control returns to the value of this
    // search.
    const hasNewerValue = this.searches.some((other) => isReplacedBy(search, other));
    if (hasNewerValue) return 'keep';
    // No control has the value of this search, so a button started it. Its result is only gone if the whole page was
    // replaced. If the page has refreshed itself, the result is shown again. If the shopper has loaded another page, it
    // is no longer wanted.
    const { role } = latest.call;
    if (!roles[role].loadsPage) return 'keep';
    return role === 'refresh' && isSafeToRefetch(search) ? 'repeat' : 'forget';
  }

  /** Call this when the network may be back. */
  repeatFailedSearchesAndParts(): void {
    void this.repeatSearches(this.searches.filter(hasEndedWithoutContent));
    // If another page has arrived since, it has requested its parts itself.
    const missingParts = this.failedParts.filter(({ roundTrip }) => this.content.happenedOnCurrentPage(roundTrip));
    this.failedParts = [];
    for (const retry of new Set(missingParts.map(({ call }) => call.retry))) retry?.();
  }

  /** Repeats a search if its result may lack a change, unless the search is no longer needed. */
  repeatSearchIfStillNeeded(entry: QueueEntry): void {
    void this.repeatSearches(this.searches.filter((search) => search === entry));
  }

  /** Repeats searches. A search without a result is repeated only if its control still has the same value. */
  private async repeatSearches(searches: readonly QueueEntry[]): Promise<void> {
    const selected = searches.filter((search) => this.isStillSelected(search));
    const wanted = searches.filter((search) => selected.includes(search) || !hasEndedWithoutContent(search));
    this.forget(wanted);
    // Repeated searches contain the values of all controls. These may be unmounted and mounted again right now, so the
    // requests wait one microtask. If a control hasn't come back by then, another page has taken its place.
    await undefined;
    for (const search of wanted) {
      const isControlGone = selected.includes(search) && !this.isStillSelected(search);
      if (!isControlGone) this.run({ ...search.call.repeat(), skeleton: '', isRefetch: true });
    }
  }

  private forget(searches: readonly QueueEntry[]): void {
    this.searches = this.searches.filter((search) => !searches.includes(search));
  }

  /**
   * Returns the sources of the content that the result of this search will replace. Until the response arrives, the
   * result may replace the whole page, so the page's source is returned.
   */
  private findSourcesShownInsteadOf(search: QueueEntry): readonly (Source | undefined)[] {
    const { answer } = search;
    const mayBeWholePage = !answer || answer.render || hasEndedWithoutContent(search);
    return this.content.sourcesOfPageOrNodes(mayBeWholePage ? undefined : answer.partialUpdates);
  }

  /** Whether the control still has the value for which the request was sent. */
  private isStillSelected({ call: { edit } }: QueueEntry): boolean {
    return edit !== undefined && this.inputValues.editsOfInputs.includes(edit);
  }
}

/**
 * Whether a request has ended without anything to show, because it has failed or a newer search has replaced it. Such a
 * request is sent again when the network may be back.
 */
export function hasEndedWithoutContent(entry: QueueEntry): boolean {
  const { answer, isReplaced } = entry;
  if (isReplaced) return true;
  if (!answer || answer.outcome === 'done') return false;
  // The backend has answered that this part of the page doesn't exist, so it isn't requested again.
  if (answer.outcome === 'missing' && !isSearch(entry)) return false;
  return !answer.render && answer.partialUpdates.length === 0;
}

/** Whether the same control has started a later search. */
function isReplacedBy(search: QueueEntry, later: QueueEntry): boolean {
  return (
    isFromLaterSearch(later.roundTrip, search) &&
    search.call.control === later.call.control &&
    !areSeparateSearches(search.call, later.call)
  );
}

function isSearch({ roundTrip }: QueueEntry): boolean {
  return roundTrip.searchedAt !== undefined;
}

function isFromLaterSearch(source: Source | undefined, { roundTrip: { searchedAt = 0 } }: QueueEntry): boolean {
  return source instanceof RoundTrip && source.coversSearchesUntil > searchedAt;
}

/** Whether the content from `source` has replaced the result of a search, although it doesn't reflect the search. */
function hasOverwritten(source: Source | undefined, search: QueueEntry): boolean {
  const { roundTrip, isUnsent } = search;
  const hasOrAwaitsResult = !isUnsent && !hasEndedWithoutContent(search);
  if (!hasOrAwaitsResult || !(source instanceof RoundTrip)) return false;
  return source.coversSearchesUntil < (roundTrip.searchedAt ?? 0) && !roundTrip.reflects(source);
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
