import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import { areSeparateSearches, type QueueEntry } from '../actions/queueEntry';
import type { RequestValues } from '../actions/requestValues';
import { type ActionResult, emptyResult, isUnansweredOrUnreadable } from '../actions/response';
import { roles } from '../actions/roles';
import { RoundTrip, type Source } from '../state/timeline';
import type { PageContent } from './PageContent';

/**
 * What to do with a search after the page has changed:
 *
 * - "repeat": the page has lost the result of the search, and the shopper still wants it.
 * - "forget": the shopper no longer wants the result, so the search is never repeated.
 * - "keep": nothing is to be done now, but the search may have to be repeated later.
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
   * The searches whose results are on the page, and earlier ones to fall back to if the backend refuses a later one.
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
   * Call this for each new request. If the request is a search, also sends unsuccessful earlier searches again: a
   * search contains the current values of all search controls, so it may succeed this time.
   */
  rememberSearchAndRepeatUnsuccessfulOnes(entry: QueueEntry): void {
    if (!isSearch(entry)) return;
    // Only a new search triggers a repeat of others. If repeated searches did so, too, two refused searches would
    // trigger each other forever.
    if (!entry.call.isRefetch) void this.repeatSearches(this.searches.filter(isReplacedOrFailedWithoutContent));
    this.searches = [...this.searches, entry];
  }

  /**
   * Call this after a response has changed the page. Repeats the searches whose results the response has overwritten.
   * If the backend has refused a search text or filter, also repeats the searches that contained it.
   */
  handleAnswer(entry: QueueEntry, answer: ActionResult): void {
    if (isSearch(entry)) this.confirmSearchOrRepeatOthersIfRefused(entry, answer);
    else this.rememberFailedPart(entry);
    this.repeatOrForgetOverwrittenSearches(entry);
    // If the backend has answered a change while this search was running, the results may lack the change. Example: the
    // shopper filters a list, and immediately marks one of its products as a favourite.
    const mayResultsLackChange = entry.roundTrip.mayMissRecentChange && !roles[entry.call.role].loadsPage;
    if (mayResultsLackChange) void this.repeatSearches([entry]);
  }

  /** Keeps a request that has failed, if it can be sent again when the network is back. */
  private rememberFailedPart(entry: QueueEntry): void {
    const canBeRetried = entry.call.retry !== undefined;
    if (canBeRetried && isReplacedOrFailedWithoutContent(entry)) this.failedParts = [...this.failedParts, entry];
  }

  /** Keeps the new value of a search control, or restores the previous value if the backend has refused the search. */
  private confirmSearchOrRepeatOthersIfRefused(search: QueueEntry, answer: ActionResult): void {
    // Without a readable response, it is unknown whether the backend accepts the search.
    if (isUnansweredOrUnreadable(answer)) return;
    if (isReplacedOrFailedWithoutContent(search)) this.repeatOtherSearchesUnlessRefusedValueStays(search);
    else this.confirmSearchAndForgetReplacedOnes(search);
  }

  private confirmSearchAndForgetReplacedOnes(search: QueueEntry): void {
    search.call.edit?.recordSearchResult(false);
    // The control can't return to an earlier value any more, so the searches for earlier values aren't needed.
    this.forget(this.searches.filter((earlier) => isReplacedBy(earlier, search)));
  }

  /**
   * Restores the previous value of a search control, and repeats the searches of other controls, because their requests
   * contained the refused value. Example: the shopper chooses the size "large" and then the colour red, and there is
   * nothing large. The search for red is then repeated without the size.
   */
  private repeatOtherSearchesUnlessRefusedValueStays(refusedSearch: QueueEntry): void {
    refusedSearch.call.edit?.recordSearchResult(true);
    // A refused text stays in its field, so that the shopper can correct it. Until then, other searches would contain
    // the refused text and fail again.
    if (this.isValueStillInControl(refusedSearch)) return;
    void this.repeatSearches(this.searches.filter((other) => this.isValueStillInControl(other)));
  }

  /** Repeats the searches whose results are no longer on the page, and forgets those that aren't needed any more. */
  private repeatOrForgetOverwrittenSearches(justAnswered: QueueEntry): void {
    const chooseStep = (search: QueueEntry) => this.chooseNextStepByShownResults(search, justAnswered);
    const repeated = this.searches.filter((search) => chooseStep(search) === 'repeat');
    this.searches = this.searches.filter((search) => chooseStep(search) !== 'forget');
    void this.repeatSearches(repeated);
  }

  /** Decides what to do with a search after the response to `justAnswered` has changed the page. */
  private chooseNextStepByShownResults(search: QueueEntry, justAnswered: QueueEntry): NextStep {
    const sources = this.findCurrentSourcesOfUpdatedContent(search);
    // This is also true if the search has updated nothing on the page, and `sources` is empty.
    const showsOnlyLaterSearches = sources.every((source) => isFromLaterSearch(source, search));
    if (showsOnlyLaterSearches) return 'forget';
    const isOverwritten = sources.some((source) => hasOverwritten(source, search));
    return isOverwritten ? this.chooseStepForDisappearedResults(search, justAnswered) : 'keep';
  }

  /**
   * Decides what to do with a search whose results aren't on the page after the response to `justAnswered`. "keep" means
   * that the search isn't repeated now, but maybe after a later response.
   */
  private chooseStepForDisappearedResults(search: QueueEntry, justAnswered: QueueEntry): NextStep {
    // The results have just arrived, but the page already shows newer content, so they were never shown.
    if (search === justAnswered) return 'repeat';
    // The search text or filter is still selected in its control, so the shopper still wants the results.
    if (this.isValueStillInControl(search)) return 'repeat';
    // If the control has a newer value, the backend may still refuse that value. The control then returns to the value
    // of this search, and the page needs the results of this search again.
    const hasControlNewerValue = this.searches.some((other) => isReplacedBy(search, other));
    if (hasControlNewerValue) return 'keep';
    // No control has a value for this search. That is so if the shopper has started the search with a button.
    return chooseForButtonSearch(search, justAnswered);
  }

  /** Call this when the network may be back. */
  repeatFailedSearchesAndParts(): void {
    void this.repeatSearches(this.searches.filter(isReplacedOrFailedWithoutContent));
    // Only parts of the current page are retried. A page that arrived after the failure has requested its own parts.
    const missingParts = this.failedParts.filter(({ roundTrip }) =>
      this.content.wasSourceCreatedAfterDocumentShown(roundTrip),
    );
    this.failedParts = [];
    for (const retry of new Set(missingParts.map(({ call }) => call.retry))) retry?.();
  }

  /** Repeats those of the candidates whose results the shopper still wants. */
  async repeatSearches(candidates: readonly QueueEntry[]): Promise<void> {
    // React mounts the controls of a new page in the next microtask. Only then it is known whether the control of a
    // search still exists. If not, the search isn't needed any more.
    await undefined;
    const wantedSearches = this.searches.filter(
      (search) => candidates.includes(search) && this.isInputUnchangedOrButtonSearchSuccessful(search),
    );
    // `run` sends each search as a new request, which takes the place of the old one in `this.searches`.
    this.forget(wantedSearches);
    for (const { call } of wantedSearches) this.run({ ...call.repeat(), skeleton: '', isRefetch: true });
  }

  /** Whether the shopper still wants the results of a search. */
  private isInputUnchangedOrButtonSearchSuccessful(search: QueueEntry): boolean {
    if (this.isValueStillInControl(search)) return true;
    // A button has no value that could show whether the shopper still wants the results. If the search has succeeded,
    // the shopper has seen its results, so they must not disappear. If the search has failed, the shopper has read a
    // message, and can press the button again.
    const isFromButton = !search.call.edit?.isInputValue;
    return isFromButton && !isReplacedOrFailedWithoutContent(search);
  }

  private forget(searches: readonly QueueEntry[]): void {
    this.searches = this.searches.filter((search) => !searches.includes(search));
  }

  /**
   * For each node that the search updates, returns the request or edit that the node's current version comes from.
   * Before the response arrives, the search might still update the whole page, so this returns the request that loaded
   * the page.
   */
  private findCurrentSourcesOfUpdatedContent(search: QueueEntry): readonly (Source | undefined)[] {
    const { answer } = search;
    const mayUpdateWholePage = !answer || answer.render || isReplacedOrFailedWithoutContent(search);
    if (mayUpdateWholePage) return [this.content.latestAnsweredPageRequest];
    return answer.partialUpdates.map(({ targetNodeId }) => this.content.findNodeSourceOrPageSource(targetNodeId));
  }

  /** Whether the control still has the value for which the request was sent. */
  private isValueStillInControl({ call: { edit } }: QueueEntry): boolean {
    return edit !== undefined && this.inputValues.editsBehindInputValues.includes(edit);
  }
}

/**
 * Whether a request has failed, or a newer search has replaced it. A failed request whose response contains nodes for
 * the page counts as successful, because the page shows these nodes.
 */
export function isReplacedOrFailedWithoutContent(entry: QueueEntry): boolean {
  const { answer, isReplaced } = entry;
  if (isReplaced) return true;
  if (!answer || answer.outcome === 'done') return false;
  // The backend has answered that this part of the page doesn't exist, so it isn't requested again.
  if (answer.outcome === 'missing' && !isSearch(entry)) return false;
  return !answer.render && answer.partialUpdates.length === 0;
}

/**
 * Decides what to do with a search that the shopper has started with a button, and whose results were overwritten by
 * the response to `justAnswered`.
 */
function chooseForButtonSearch(search: QueueEntry, latest: QueueEntry): NextStep {
  const { role } = latest.call;
  if (!roles[role].loadsPage) return 'keep';
  // If the shopper has reloaded or filtered the page, they no longer want the search results. But if the page has
  // refreshed itself, the results must not disappear.
  const hasPageRefreshedItself = role === 'refresh';
  return hasPageRefreshedItself && isSafeToRefetch(search) ? 'repeat' : 'forget';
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
  return source instanceof RoundTrip && source.reflectsSearchesUntil > searchedAt;
}

/**
 * Whether the result of a search has been replaced by content from `source` that doesn't take the search into account.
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
