import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import { areSeparateSearches, type QueueEntry } from '../actions/queueEntry';
import type { RequestValues } from '../actions/requestValues';
import { type ActionResult, emptyResult, isUnansweredOrUnreadable } from '../actions/response';
import { roles } from '../actions/roles';
import { RoundTrip, type Source } from '../state/timeline';
import type { PageContent } from './PageContent';

/**
 * The next step for a search after the page has changed:
 *
 * - "repeat": the page has lost the results of the search, and the shopper still wants them.
 * - "forget": the shopper no longer wants the results, so the search is never repeated.
 * - "keep": don't repeat the search now, but decide again after the next response.
 */
type NextStep = 'repeat' | 'forget' | 'keep';

/**
 * Repeats requests whose results are missing on the page. There are two kinds:
 *
 * - Searches, sort orders and filters whose results were overwritten by another response, such as a reload of the page.
 * - Requests for separately loaded parts of the page that got no response.
 */
export class Refetcher {
  /**
   * The searches whose results are on the page, and earlier searches, which are needed again if the backend refuses a
   * later one.
   */
  private searches: readonly QueueEntry[] = [];
  /**
   * Failed requests that the page has made by itself, for example to load a part of the page separately. They are sent
   * again when the network may be back.
   */
  private failedParts: readonly QueueEntry[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: RequestValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  /**
   * Call this for each new search. Earlier searches that failed are sent again: every search includes the current
   * values of all search controls, so the earlier ones may succeed now.
   */
  rememberSearchAndRepeatUnsuccessfulOnes(newSearch: QueueEntry): void {
    // A repeated search doesn't repeat other searches. Otherwise, two refused searches would trigger each other
    // forever.
    if (!newSearch.call.isRefetch) void this.repeatSearches(this.searches.filter(isReplacedOrFailedWithoutContent));
    this.searches = [...this.searches, newSearch];
  }

  /**
   * Call this after a response has changed the page. Repeats the searches whose results the response has overwritten.
   * If the backend has refused a search text or filter, also repeats the searches that contained it.
   */
  handleAnswer(entry: QueueEntry, answer: ActionResult): void {
    if (isSearch(entry)) this.confirmSearchOrRepeatOthersIfRefused(entry, answer);
    else this.rememberFailedPart(entry);
    this.repeatOrForgetOverwrittenSearches(entry);
    if (mayResultsLackChange(entry)) void this.repeatSearches([entry]);
  }

  /** Keeps a request that has failed, if it can be sent again when the network is back. */
  private rememberFailedPart(entry: QueueEntry): void {
    const canBeRetried = entry.call.retry !== undefined;
    if (canBeRetried && isReplacedOrFailedWithoutContent(entry)) this.failedParts = [...this.failedParts, entry];
  }

  /** Keeps the new value of a search control, or restores the previous value if the backend has refused the search. */
  private confirmSearchOrRepeatOthersIfRefused(search: QueueEntry, answer: ActionResult): void {
    // If there is no readable response, it is unknown whether the backend accepts the search. The control then keeps
    // its value for now.
    if (isUnansweredOrUnreadable(answer)) return;
    if (isReplacedOrFailedWithoutContent(search)) this.repeatOtherSearchesUnlessRefusedValueStays(search);
    else this.confirmSearchAndForgetReplacedOnes(search);
  }

  private confirmSearchAndForgetReplacedOnes(search: QueueEntry): void {
    search.call.edit?.recordSearchResult(false);
    // This search has succeeded, so the control will never be set back to an earlier value. Forget the searches for the
    // earlier values.
    this.forget(this.searches.filter((earlier) => isReplacedBy(earlier, search)));
  }

  /**
   * Called when the backend has refused a search. Restores the previous value of the control that started the search.
   * Then repeats the searches of the other controls, because their requests contained the refused value.
   *
   * Example: the shopper chooses the size "large" and then the colour "red", but no product comes in "large". The
   * search for "red" is repeated without the size.
   */
  private repeatOtherSearchesUnlessRefusedValueStays(refusedSearch: QueueEntry): void {
    refusedSearch.call.edit?.recordSearchResult(true);
    // A refused text stays in its field, so that the shopper can correct it. Until then, don't repeat other searches:
    // they would contain the refused text and fail again.
    if (this.isValueStillInControl(refusedSearch)) return;
    void this.repeatSearches(this.searches.filter((other) => this.isValueStillInControl(other)));
  }

  /**
   * Repeats the searches whose results have disappeared from the page, and forgets searches whose results the shopper
   * no longer wants.
   */
  private repeatOrForgetOverwrittenSearches(justAnswered: QueueEntry): void {
    const chooseStep = (search: QueueEntry) => this.chooseNextStepByShownResults(search, justAnswered);
    const repeated = this.searches.filter((search) => chooseStep(search) === 'repeat');
    this.searches = this.searches.filter((search) => chooseStep(search) !== 'forget');
    void this.repeatSearches(repeated);
  }

  /** Decides what to do with a search after the response to `justAnswered` has changed the page. */
  private chooseNextStepByShownResults(search: QueueEntry, justAnswered: QueueEntry): NextStep {
    const sources = this.findCurrentSourcesOfUpdatedContent(search);
    // Also true if the search has updated nothing on the page, because `sources` is then empty.
    const showsOnlyLaterSearches = sources.every((source) => isFromLaterSearch(source, search));
    if (showsOnlyLaterSearches) return 'forget';
    const isOverwritten = sources.some((source) => hasOverwritten(source, search));
    return isOverwritten ? this.chooseStepForDisappearedResults(search, justAnswered) : 'keep';
  }

  /**
   * Decides whether to repeat a search whose results are no longer on the page. `justAnswered` is the request whose
   * response has just been shown.
   */
  private chooseStepForDisappearedResults(search: QueueEntry, justAnswered: QueueEntry): NextStep {
    // The results have just arrived, but the page already had newer content and never showed them. Search again.
    if (search === justAnswered) return 'repeat';
    // If the search text or filter is still selected in its control, the shopper still wants the results.
    if (this.isValueStillInControl(search)) return 'repeat';
    // If the control has a newer value, the backend may still refuse that value. The control then returns to the value
    // of this search, and the page needs the results of this search again.
    const hasControlNewerValue = this.searches.some((other) => isReplacedBy(search, other));
    if (hasControlNewerValue) return 'keep';
    // No control has a value for this search, because the shopper started the search with a button.
    return chooseForButtonSearch(search, justAnswered);
  }

  /** Call this when the network may be back. Repeats failed searches and failed requests for parts of the page. */
  repeatFailedSearchesAndParts(): void {
    // Also repeat searches that were replaced by a newer one: if the backend has refused the newer search, the control
    // has returned to the earlier value, and the page needs the earlier results. `repeatSearches` leaves out all
    // searches whose value is no longer in the control.
    void this.repeatSearches(this.searches.filter(isReplacedOrFailedWithoutContent));
    // Retry only the failed parts that belong to the current page. If a new page has arrived since the failure, it has
    // already requested its own parts.
    const missingParts = this.failedParts.filter(({ roundTrip }) =>
      this.content.wasSourceCreatedAfterDocumentShown(roundTrip),
    );
    this.failedParts = [];
    // Several requests may have the same `retry` function, such as a reload of the page. It only runs once.
    for (const retry of new Set(missingParts.map(({ call }) => call.retry))) retry?.();
  }

  /** Repeats the candidate searches whose results the shopper still wants. */
  async repeatSearches(candidates: readonly QueueEntry[]): Promise<void> {
    // The shopper no longer wants the results of a search whose control is missing on the new page. Wait for the
    // controls, because otherwise all of them would seem to be missing.
    await waitUntilControlsOfNewPageMounted();
    const wantedSearches = this.searches.filter((search) => candidates.includes(search) && this.isStillWanted(search));
    // Remove the old requests from `this.searches` first, because `run` adds a new request for each search.
    this.forget(wantedSearches);
    for (const { call } of wantedSearches) this.run({ ...call.repeat(), skeleton: '', isRefetch: true });
  }

  /**
   * Whether the shopper still wants the results of a search: its control still exists and has the same value, or the
   * search was started by a button and hasn't failed.
   */
  private isStillWanted(search: QueueEntry): boolean {
    if (this.isValueStillInControl(search)) return true;
    // Repeat a successful search that was started by a button: unlike a text field, a button has no value that shows
    // when the shopper no longer wants the results. Don't repeat a failed search: the shopper has seen the error
    // message, and can press the button again.
    const isFromButton = !search.call.edit?.isInputValue;
    return isFromButton && !isReplacedOrFailedWithoutContent(search);
  }

  private forget(searches: readonly QueueEntry[]): void {
    this.searches = this.searches.filter((search) => !searches.includes(search));
  }

  /**
   * For each node that the search has updated, returns the request or edit that the node's current content comes from.
   * This isn't the search itself if something newer has replaced the node since. If the search has no usable response
   * yet, or has updated the whole page, returns the request that loaded the page.
   */
  private findCurrentSourcesOfUpdatedContent(search: QueueEntry): readonly (Source | undefined)[] {
    const { answer } = search;
    const mayUpdateWholePage = !answer || answer.render || isReplacedOrFailedWithoutContent(search);
    if (mayUpdateWholePage) return [this.content.lastRequestThatReturnedShownPage];
    return answer.partialUpdates.map(({ targetNodeId }) => this.content.findNodeSourceOrPageSource(targetNodeId));
  }

  /** Whether the control still has the value for which the request was sent. */
  private isValueStillInControl({ call: { edit } }: QueueEntry): boolean {
    return edit !== undefined && this.inputValues.editsBehindInputValues.includes(edit);
  }
}

/** React mounts the controls of a new page in the next microtask, so this function waits for one microtask. */
function waitUntilControlsOfNewPageMounted(): Promise<void> {
  return Promise.resolve();
}

/**
 * Whether a newer search has replaced the request, or the request has failed. A failed request whose response contains
 * nodes for the page counts as successful, because the page shows these nodes.
 */
export function isReplacedOrFailedWithoutContent(entry: QueueEntry): boolean {
  const { answer, isReplaced } = entry;
  if (isReplaced) return true;
  if (!answer || answer.outcome === 'done') return false;
  // If the backend has answered that this part of the page doesn't exist, the part isn't requested again.
  if (answer.outcome === 'missing' && !isSearch(entry)) return false;
  return !answer.render && answer.partialUpdates.length === 0;
}

/**
 * Decides what happens to a search that the shopper started with a button, when the response to another request,
 * `latest`, has replaced the search results on the page.
 */
function chooseForButtonSearch(search: QueueEntry, latest: QueueEntry): NextStep {
  const { role } = latest.call;
  if (!roles[role].loadsPage) return 'keep';
  // If the shopper has reloaded or filtered the page, they no longer want the search results. But if the page has
  // refreshed itself, the results must not disappear.
  const hasPageRefreshedItself = role === 'refresh';
  return hasPageRefreshedItself && isSafeToRefetch(search) ? 'repeat' : 'forget';
}

/** Whether `later` is a newer search from the control that started `search`, and therefore replaces it. */
function isReplacedBy(search: QueueEntry, later: QueueEntry): boolean {
  return (
    isFromLaterSearch(later.roundTrip, search) &&
    search.call.control === later.call.control &&
    !areSeparateSearches(search.call, later.call)
  );
}

/** Whether the request is a search, a sort order or a filter. */
export function isSearch({ roundTrip }: QueueEntry): boolean {
  return roundTrip.searchedAt !== undefined;
}

/**
 * Whether the entry is a search that was running while the backend saved a change, so that its results may not include
 * the change. Example: the shopper filters a list, and immediately marks one of its products as a favourite.
 */
function mayResultsLackChange(entry: QueueEntry): boolean {
  // If a search loads the whole page, the page itself reloads after such a change.
  return isSearch(entry) && !roles[entry.call.role].loadsPage && entry.roundTrip.mayMissRecentChange;
}

function isFromLaterSearch(source: Source | undefined, { roundTrip: { searchedAt = 0 } }: QueueEntry): boolean {
  return source instanceof RoundTrip && source.reflectsSearchesUntil > searchedAt;
}

/**
 * Whether the results of `search` have been replaced by the response to `source`, a request that was sent without the
 * shopper's search text or filter.
 */
function hasOverwritten(source: Source | undefined, search: QueueEntry): boolean {
  const { roundTrip, isUnsent } = search;
  const hasOrAwaitsResult = !isUnsent && !isReplacedOrFailedWithoutContent(search);
  if (!hasOrAwaitsResult || !(source instanceof RoundTrip)) return false;
  return source.reflectsSearchesUntil < (roundTrip.searchedAt ?? 0) && !roundTrip.reflects(source);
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
