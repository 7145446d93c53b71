import { equal } from '../../records/values';
import type { ActionCall } from '../actions/call';
import type { AmountOnPage } from '../actions/event';
import type { InputValues } from '../actions/inputValues';
import { emptyResult, isUnanswered } from '../actions/response';
import { roles } from '../actions/roles';
import { areApart, type Turn } from '../actions/turn';
import { type Moment, Question } from '../state/timeline';
import type { PageContent } from './PageContent';

/** A call of the page. */
export interface Request {
  readonly call: ActionCall;
  readonly question: Question;
  readonly turn: Turn;
  readonly onAnswer: ReturnType<AmountOnPage['ask']> | undefined;
}

/**
 * What the page asks for once more: what the shopper has looked for, by a search, say, as long as nothing that they have
 * looked for later stands in its place, and parts that load by themselves when they have not come.
 */
export class Looks {
  private all: readonly Request[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: InputValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  /** It goes out. */
  add(request: Request): void {
    const { call } = request;
    // What has failed may go well with what they look for now.
    if (isLook(request) && !call.isRepeated) void this.again(this.all.filter((other) => this.isLost(other)));
    if (isLook(request) || call.askAgain) this.all = [...this.all, request];
  }

  /** Its answer has come, and the page is not drawn with it yet. */
  answer(request: Request): void {
    const { call, turn } = request;
    const isLost = this.isLost(request);
    if (!isLook(request) && !isLost) this.forget([request]);
    if (!isLook(request) || turn.isReplaced) return;
    if (!isLost) this.forget(this.all.filter((other) => isPast(other, request)));
    if (!turn.answer || isUnanswered(turn.answer)) return;
    call.tap?.find(isLost);
    // The control says again what it did before, and others have taken along what was refused.
    const isOver = isLost && !this.isSaid(call);
    if (isOver) void this.again(this.all.filter((other) => this.isSaid(other.call)));
  }

  /** Nothing has come for it. It is asked for again when the network may be back. */
  isLost(request: Request): boolean {
    const { answer, isReplaced } = request.turn;
    if (isReplaced || !answer) return isReplaced;
    const { outcome, render, partialUpdates } = answer;
    const isOver = outcome === 'done' || (outcome === 'missing' && !isLook(request));
    return !isOver && !render && partialUpdates.length === 0;
  }

  /** The page has changed for the answer to a call. What that doesn't know of is looked for again. */
  check(by: Request): void {
    const looks = this.all.filter(isLook);
    this.forget(looks.filter((request) => this.holdersOf(request).every((holder) => isLater(holder, request))));
    const overtaken = this.all.filter((request) => looks.includes(request) && this.isOvertaken(request));
    const isWanted = (request: Request) =>
      request === by || this.isSaid(request.call) || (by.call.role === 'refresh' && mayComeAgain(request.turn));
    void this.again(overtaken.filter(isWanted));
    // What a control has said before holds again when the shop refuses what it says now.
    const mayHold = (request: Request) => this.all.some((other) => isPast(request, other));
    if (roles[by.call.role].bringsPage)
      this.forget(overtaken.filter((request) => !isWanted(request) && !mayHold(request)));
  }

  /** The network may be back. */
  retry(): void {
    const lost = this.all.filter((request) => this.isLost(request));
    void this.again(lost);
    const parts = lost.filter((request) => !isLook(request));
    this.forget(parts);
    // A page that has come since has asked for its parts itself.
    const missing = parts.filter(({ question }) => this.content.wasThere(question));
    for (const askAgain of new Set(missing.map(({ call }) => call.askAgain))) askAgain?.();
  }

  /** Looks for it once more, unless nothing has come for it and no control says it now. */
  async again(requests: readonly Request[]): Promise<void> {
    const isWanted = (request: Request) => isLook(request) && (!this.isLost(request) || this.isSaid(request.call));
    const wanted = this.all.filter((request) => requests.includes(request) && isWanted(request));
    this.forget(wanted);
    const said = wanted.filter(({ call }) => this.isSaid(call));
    // They take along what all controls say. Those may have just been drawn anew, or have gone with their page.
    await undefined;
    for (const request of wanted) {
      const isGone = said.includes(request) && !this.isSaid(request.call);
      if (!isGone) this.run({ ...request.call.again(), skeleton: '', isRepeated: true });
    }
  }

  private forget(requests: readonly Request[]): void {
    this.all = this.all.filter((request) => !requests.includes(request));
  }

  /** What has brought that which stands in the place of its answer. As long as there is none that may be all of the page. */
  private holdersOf(request: Request): readonly (Moment | undefined)[] {
    const { answer } = request.turn;
    return this.content.holdersOf(!answer || answer.render || this.isLost(request) ? undefined : answer.partialUpdates);
  }

  private isOvertaken(request: Request): boolean {
    const { question } = request;
    if (this.isLost(request) || question.isUnsent) return false;
    return this.holdersOf(request).some(
      (holder) => holder instanceof Question && !question.knows(holder) && !isLater(holder, request),
    );
  }

  /** A control still says what the call was for. */
  private isSaid({ tap }: ActionCall): boolean {
    return tap !== undefined && this.inputValues.deeds.includes(tap);
  }
}

/** The same control has looked for something else since. */
function isPast(request: Request, by: Request): boolean {
  return isLater(by.question, request) && request.call.by === by.call.by && !areApart(request.call, by.call);
}

function isLook({ question }: Request): boolean {
  return question.lookedAt !== undefined;
}

function isLater(holder: Moment | undefined, { question: { lookedAt = 0 } }: Request): boolean {
  return holder instanceof Question && (holder.lookedAt ?? 0) > lookedAt;
}

/** Its answer brings parts of the page and does nothing else, so that nobody is bothered when it comes once more. */
function mayComeAgain({ answer }: Turn): boolean {
  if (!answer) return true;
  const { render, partialUpdates, cacheKey, ...rest } = answer;
  return (render !== undefined || partialUpdates.length > 0) && equal({ ...emptyResult, ...rest }, emptyResult);
}
