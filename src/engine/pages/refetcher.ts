import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import { areSeparateSearches, type QueueEntry } from '../actions/queueEntry';
import type { RequestValues } from '../actions/requestValues';
import { emptyResult, isUnansweredOrUnreadable } from '../actions/response';
import { roles } from '../actions/roles';
import { RoundTrip, type Source } from '../state/timeline';
import type { PageContent } from './PageContent';

/**
 * What the page asks for once more: what the shopper has looked for, by a search, say, as long as nothing that they have
 * looked for later stands in its place, and parts that load by themselves when they have not come.
 */
export class Refetcher {
  private entries: readonly QueueEntry[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: RequestValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  trackSearchOrPart(entry: QueueEntry): void {
    const { call } = entry;
    // What has failed may go well with what they look for now.
    if (isSearch(entry) && !call.isRefetch)
      void this.refetchIfStillWanted(this.entries.filter((other) => this.isResultMissing(other)));
    if (isSearch(entry) || call.retry) this.entries = [...this.entries, entry];
  }

  /** Its answer has come, and the page is not drawn with it yet. */
  noteAnswer(entry: QueueEntry): void {
    const { call, answer, isReplaced } = entry;
    const isMissing = this.isResultMissing(entry);
    if (!isSearch(entry) && !isMissing) this.forget([entry]);
    if (!isSearch(entry) || isReplaced) return;
    if (!isMissing) this.forget(this.entries.filter((other) => isReplacedBy(other, entry)));
    if (!answer || isUnansweredOrUnreadable(answer)) return;
    call.edit?.noteSearchResult(isMissing);
    // The control says again what it did before, and others have taken along what was refused.
    if (isMissing && !this.isStillSelected(call))
      void this.refetchIfStillWanted(this.entries.filter((other) => this.isStillSelected(other.call)));
  }

  /** Nothing has come for it. It is asked for again when the network may be back. */
  isResultMissing(entry: QueueEntry): boolean {
    const { answer, isReplaced } = entry;
    if (isReplaced || !answer) return isReplaced;
    const { outcome, render, partialUpdates } = answer;
    const isOver = outcome === 'done' || (outcome === 'missing' && !isSearch(entry));
    return !isOver && !render && partialUpdates.length === 0;
  }

  /** The page has changed for the answer to `latest`. What that doesn't know of is looked for again. */
  refetchOverwritten(latest: QueueEntry): void {
    const { role } = latest.call;
    const wanted: QueueEntry[] = [];
    for (const entry of this.entries.filter(isSearch)) {
      if (this.sourcesShownInsteadOf(entry).every((holder) => isFromLaterSearch(holder, entry))) this.forget([entry]);
      else if (!this.isOverwritten(entry)) continue;
      else if (entry === latest || this.isStillSelected(entry.call)) wanted.push(entry);
      // What a control has said before holds again when the shop refuses what it says now.
      else if (this.entries.some((other) => isReplacedBy(entry, other))) continue;
      // A button has brought it, and the page comes anew by itself.
      else if (role === 'refresh' && isSafeToRefetch(entry)) wanted.push(entry);
      else if (roles[role].loadsPage) this.forget([entry]);
    }
    void this.refetchIfStillWanted(wanted);
  }

  /** The network may be back. */
  refetchMissing(): void {
    const missing = this.entries.filter((entry) => this.isResultMissing(entry));
    void this.refetchIfStillWanted(missing);
    const parts = missing.filter((entry) => !isSearch(entry));
    this.forget(parts);
    // A page that has come since has asked for its parts itself.
    const wanted = parts.filter(({ roundTrip }) => this.content.happenedOnCurrentPage(roundTrip));
    for (const askAgain of new Set(wanted.map(({ call }) => call.retry))) askAgain?.();
  }

  /** Looks for it once more, unless nothing has come for it and no control says it now. */
  async refetchIfStillWanted(entries: readonly QueueEntry[]): Promise<void> {
    const isWanted = (entry: QueueEntry) =>
      isSearch(entry) && (!this.isResultMissing(entry) || this.isStillSelected(entry.call));
    const wanted = this.entries.filter((entry) => entries.includes(entry) && isWanted(entry));
    this.forget(wanted);
    const said = wanted.filter(({ call }) => this.isStillSelected(call));
    // They take along what all controls say. Those may have just been drawn anew, or have gone with their page.
    await undefined;
    for (const entry of wanted) {
      const isGone = said.includes(entry) && !this.isStillSelected(entry.call);
      if (!isGone) this.run({ ...entry.call.repeat(), skeleton: '', isRefetch: true });
    }
  }

  private forget(entries: readonly QueueEntry[]): void {
    this.entries = this.entries.filter((entry) => !entries.includes(entry));
  }

  /** What has brought that which stands in the place of its answer. As long as there is none that may be all of the page. */
  private sourcesShownInsteadOf(entry: QueueEntry): readonly (Source | undefined)[] {
    const { answer } = entry;
    return this.content.sourcesOfPageOrNodes(
      !answer || answer.render || this.isResultMissing(entry) ? undefined : answer.partialUpdates,
    );
  }

  /** Something stands there that was asked for without it. */
  private isOverwritten(entry: QueueEntry): boolean {
    if (this.isResultMissing(entry) || entry.isUnsent) return false;
    const { roundTrip } = entry;
    const { searchedAt = 0 } = roundTrip;
    return this.sourcesShownInsteadOf(entry).some(
      (holder) => holder instanceof RoundTrip && holder.coversSearchesUntil < searchedAt && !roundTrip.reflects(holder),
    );
  }

  /** A control still says what the call was for. */
  private isStillSelected({ edit }: ActionCall): boolean {
    return edit !== undefined && this.inputValues.edits.includes(edit);
  }
}

/** The same control has looked for something else since. */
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

function isFromLaterSearch(holder: Source | undefined, { roundTrip: { searchedAt = 0 } }: QueueEntry): boolean {
  return holder instanceof RoundTrip && holder.coversSearchesUntil > searchedAt;
}

/** Its answer brings parts of the page and does nothing else, so that nobody is bothered when it comes once more. */
function isSafeToRefetch({ answer }: QueueEntry): boolean {
  if (!answer) return true;
  const { render, partialUpdates, cacheKey, ...rest } = answer;
  return (render !== undefined || partialUpdates.length > 0) && deepEqual({ ...emptyResult, ...rest }, emptyResult);
}
