import { isMap, type JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { outdatedResult, unansweredResult } from '../actions/response';
import type { Reason, Turn } from '../actions/turn';
import { isAction } from './replace';

/** The page on which an order was pressed. */
interface Page {
  readonly isUpToDate: boolean;
  /** What it says, and what the screen shows of that. */
  readonly content: { readonly page?: unknown; current(): { readonly page?: unknown } };
}

/**
 * What the shopper had read when they pressed a button that changes something. A page that did not show things as they are
 * may say something else by now.
 */
export class Reading {
  private readonly read: unknown;
  private readonly isOld: boolean;
  private load: Turn | undefined;
  /** So many times the page is still loaded for the order when that gets lost. */
  private triesLeft = 3;

  constructor(
    private readonly page: Page,
    private readonly button: JsonMap | undefined,
  ) {
    this.read = page.content.current().page;
    this.isOld = !page.isUpToDate;
  }

  /** The order goes out when the page shows things as they are, and still says the same. `loadFirst` loads it ahead of the order. */
  holdBack(loadFirst: () => Turn): Reason {
    if (!this.isOld) return undefined;
    if (this.load && !this.load.isAnswered) return 'for a while';
    if (this.page.isUpToDate || this.load?.answer?.render)
      return this.readsAlike(this.page.content.page) ? undefined : outdatedResult;
    if (this.triesLeft-- === 0) return unansweredResult;
    this.load = loadFirst();
    return 'for a while';
  }

  /** The button does, or every price and other number on the page. */
  private readsAlike(now: unknown): boolean {
    const { button } = this;
    return (button !== undefined && hasAlike(now, button)) || equal(numbersIn(this.read), numbersIn(now));
  }
}

/** A button is the same under another key only when it names a price or an amount itself. */
function hasAlike(part: unknown, button: JsonMap, words = textsIn(button)): boolean {
  if (typeof part !== 'object' || part === null) return false;
  const isSame = equal(part, button) || (words.some(hasNumber) && equal(textsIn(part), words));
  return isSame || Object.values(part).some((inner) => hasAlike(inner, button, words));
}

function numbersIn(page: unknown): readonly string[] {
  return textsIn(page, true).filter(hasNumber);
}

function hasNumber(text: string): boolean {
  return /\p{Nd}/u.test(text);
}

/** What nobody reads. */
const names: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId', 'formId', 'identifier', 'id', 'path']);
const address = /^(\/|\w+:\/\/)/;

/** `isWhole`: it is a page, in which the words of buttons, and what they send, don't count. */
function textsIn(part: unknown, isWhole = false, name = ''): readonly string[] {
  if (names.has(name)) return [];
  // Components have numbers of their own, such as a width. Those of the page's state are for the shopper.
  if (typeof part === 'number') return name === 'value' ? [String(part)] : [];
  if (typeof part === 'string') return address.test(part) ? [] : [part];
  if (typeof part !== 'object' || part === null || (isWhole && isMap(part) && isAction(part))) return [];
  const isButton = isWhole && ('onTap' in part || 'onPressed' in part);
  const inner = Object.entries(part).filter(([, value]) => !isButton || [value].flat().some(isNode));
  return inner.flatMap(([name, value]) => textsIn(value, isWhole, name));
}

function isNode(value: unknown): boolean {
  return isMap(value) && value.type !== undefined && !isAction(value);
}
