import { isMap, type JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { outdatedResult, unansweredResult } from '../actions/response';
import type { Reason, Turn } from '../actions/turn';
import type { PageContent } from './PageContent';
import { isAction } from './replace';

/**
 * What the shopper had read when they pressed a button that changes something. Where the page had come without something
 * that they had done before, it may say something else by now.
 */
export class Reading {
  private readonly page: unknown;
  private isOld: boolean;
  private load: Turn | undefined;
  /** So many times it is still loaded for the order when that gets lost. */
  private triesLeft = 3;

  constructor(
    private readonly content: PageContent,
    private readonly button: JsonMap | undefined,
  ) {
    this.page = content.current().page;
    this.isOld = content.lacksDeeds;
  }

  /** The order goes out when the page knows of all that, and still says the same. `loadFirst` loads it ahead of the order. */
  holdBack(loadFirst: () => Turn): Reason {
    if (this.load && !this.load.isAnswered) return 'for a while';
    if (this.content.lacksDeeds && !this.load?.answer?.render) {
      if (this.triesLeft-- === 0) return unansweredResult;
      this.isOld = true;
      this.load = loadFirst();
      return 'for a while';
    }
    return !this.isOld || this.readsAlike(this.content.page) ? undefined : outdatedResult;
  }

  /** The button does, word for word, or every price and other number. */
  private readsAlike(now: unknown): boolean {
    return (this.button !== undefined && hasAlike(now, this.button)) || equal(numbersIn(this.page), numbersIn(now));
  }
}

function hasAlike(part: unknown, wanted: JsonMap): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return equal(part, wanted) || Object.values(part).some((inner) => hasAlike(inner, wanted));
}

/** What nobody reads. */
const names: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId', 'formId', 'identifier', 'id', 'path']);
const address = /^(\/|\w+:\/\/)/;

function numbersIn(part: unknown, name = ''): readonly string[] {
  if (names.has(name)) return [];
  // Components have numbers of their own, such as a width. Those of the page's state are for the shopper.
  if (typeof part === 'number') return name === 'value' ? [String(part)] : [];
  if (typeof part === 'string') return /\p{Nd}/u.test(part) && !address.test(part) ? [part] : [];
  if (typeof part !== 'object' || part === null || (isMap(part) && isAction(part))) return [];
  return Object.entries(part).flatMap(([inner, value]) => numbersIn(value, inner));
}
