import { equal } from '../../records/values';
import type { ActionCall } from '../actions/call';
import type { InputValues } from '../actions/inputValues';
import { emptyResult, isUnanswered } from '../actions/response';
import { roles } from '../actions/roles';
import { areApart, type Turn } from '../actions/turn';
import { type Moment, Question } from '../state/timeline';
import type { PageContent } from './PageContent';

/**
 * What the page asks for once more: what the shopper has looked for, by a search, say, as long as nothing that they have
 * looked for later stands in its place, and parts that load by themselves when they have not come.
 */
export class Looks {
  private all: readonly Turn[] = [];

  constructor(
    private readonly content: PageContent,
    private readonly inputValues: InputValues,
    private readonly run: (call: ActionCall) => void,
  ) {}

  add(turn: Turn): void {
    const { call } = turn;
    // What has failed may go well with what they look for now.
    if (isLook(turn) && !call.isRepeated) void this.again(this.all.filter((other) => this.isMissing(other)));
    if (isLook(turn) || call.askAgain) this.all = [...this.all, turn];
  }

  /** Its answer has come, and the page is not drawn with it yet. */
  answer(turn: Turn): void {
    const { call, answer, isReplaced } = turn;
    const isMissing = this.isMissing(turn);
    if (!isLook(turn) && !isMissing) this.forget([turn]);
    if (!isLook(turn) || isReplaced) return;
    if (!isMissing) this.forget(this.all.filter((other) => isPast(other, turn)));
    if (!answer || isUnanswered(answer)) return;
    call.tap?.endLook(isMissing);
    // The control says again what it did before, and others have taken along what was refused.
    if (isMissing && !this.isSaid(call)) void this.again(this.all.filter((other) => this.isSaid(other.call)));
  }

  /** Nothing has come for it. It is asked for again when the network may be back. */
  isMissing(turn: Turn): boolean {
    const { answer, isReplaced } = turn;
    if (isReplaced || !answer) return isReplaced;
    const { outcome, render, partialUpdates } = answer;
    const isOver = outcome === 'done' || (outcome === 'missing' && !isLook(turn));
    return !isOver && !render && partialUpdates.length === 0;
  }

  /** The page has changed for the answer to `latest`. What that doesn't know of is looked for again. */
  check(latest: Turn): void {
    const { role } = latest.call;
    const wanted: Turn[] = [];
    for (const turn of this.all.filter(isLook)) {
      if (this.holdersOf(turn).every((holder) => isLater(holder, turn))) this.forget([turn]);
      else if (!this.isOvertaken(turn)) continue;
      else if (turn === latest || this.isSaid(turn.call)) wanted.push(turn);
      // What a control has said before holds again when the shop refuses what it says now.
      else if (this.all.some((other) => isPast(turn, other))) continue;
      // A button has brought it, and the page comes anew by itself.
      else if (role === 'refresh' && mayComeAgain(turn)) wanted.push(turn);
      else if (roles[role].bringsPage) this.forget([turn]);
    }
    void this.again(wanted);
  }

  /** The network may be back. */
  retry(): void {
    const missing = this.all.filter((turn) => this.isMissing(turn));
    void this.again(missing);
    const parts = missing.filter((turn) => !isLook(turn));
    this.forget(parts);
    // A page that has come since has asked for its parts itself.
    const wanted = parts.filter(({ question }) => this.content.wasThere(question));
    for (const askAgain of new Set(wanted.map(({ call }) => call.askAgain))) askAgain?.();
  }

  /** Looks for it once more, unless nothing has come for it and no control says it now. */
  async again(turns: readonly Turn[]): Promise<void> {
    const isWanted = (turn: Turn) => isLook(turn) && (!this.isMissing(turn) || this.isSaid(turn.call));
    const wanted = this.all.filter((turn) => turns.includes(turn) && isWanted(turn));
    this.forget(wanted);
    const said = wanted.filter(({ call }) => this.isSaid(call));
    // They take along what all controls say. Those may have just been drawn anew, or have gone with their page.
    await undefined;
    for (const turn of wanted) {
      const isGone = said.includes(turn) && !this.isSaid(turn.call);
      if (!isGone) this.run({ ...turn.call.again(), skeleton: '', isRepeated: true });
    }
  }

  private forget(turns: readonly Turn[]): void {
    this.all = this.all.filter((turn) => !turns.includes(turn));
  }

  /** What has brought that which stands in the place of its answer. As long as there is none that may be all of the page. */
  private holdersOf(turn: Turn): readonly (Moment | undefined)[] {
    const { answer } = turn;
    return this.content.holdersOf(!answer || answer.render || this.isMissing(turn) ? undefined : answer.partialUpdates);
  }

  /** Something stands there that was asked for without it. */
  private isOvertaken(turn: Turn): boolean {
    if (this.isMissing(turn) || turn.isUnsent) return false;
    const { question } = turn;
    const { lookedAt = 0 } = question;
    return this.holdersOf(turn).some(
      (holder) => holder instanceof Question && holder.decidesUntil < lookedAt && !question.knows(holder),
    );
  }

  /** A control still says what the call was for. */
  private isSaid({ tap }: ActionCall): boolean {
    return tap !== undefined && this.inputValues.deeds.includes(tap);
  }
}

/** The same control has looked for something else since. */
function isPast(turn: Turn, later: Turn): boolean {
  return isLater(later.question, turn) && turn.call.control === later.call.control && !areApart(turn.call, later.call);
}

function isLook({ question }: Turn): boolean {
  return question.lookedAt !== undefined;
}

function isLater(holder: Moment | undefined, { question: { lookedAt = 0 } }: Turn): boolean {
  return holder instanceof Question && holder.decidesUntil > lookedAt;
}

/** Its answer brings parts of the page and does nothing else, so that nobody is bothered when it comes once more. */
function mayComeAgain({ answer }: Turn): boolean {
  if (!answer) return true;
  const { render, partialUpdates, cacheKey, ...rest } = answer;
  return (render !== undefined || partialUpdates.length > 0) && equal({ ...emptyResult, ...rest }, emptyResult);
}
