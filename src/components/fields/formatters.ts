import {
  integer,
  isMap,
  type JsonMap,
  mapOf,
  type Report,
  readNestedAndReportOrThrow,
  readValidEntries,
  required,
  text,
  toNumber,
} from '../../records/codecs';
import { record } from '../../records/record';
import { convertDigits, removeInitialZero, rulesNeedLatinDigits, toLatinDigits } from './digits';
import type { Formatter, TextFormat, TextWithCaret } from './formatWhileTyping';
import { createShortestFittingMaskFormatter, Mask } from './mask';

interface TextLimits {
  readonly allowEmoji?: boolean | undefined;
  readonly maxLength?: number | undefined;
}

/**
 * Creates the format of a text field from the rules in a document. Masks are applied after the other rules, and only
 * the shortest mask with enough room is used. Invalid rules are ignored.
 */
export function createTextFormat(
  rules: readonly JsonMap[] = [],
  { allowEmoji, maxLength }: TextLimits,
  report: Report,
): TextFormat {
  const validRules = readValidEntries(rules, readRule, report);
  const masks = validRules.filter((rule) => rule instanceof Mask);
  const formatters = [
    ...validRules.filter((rule) => typeof rule === 'function'),
    ...(masks.length > 0 ? [createShortestFittingMaskFormatter(masks)] : []),
    ...(allowEmoji ? [] : [removeMatches(emojiPattern)]),
    ...(maxLength === undefined ? [] : [limitLength(maxLength)]),
  ];
  return {
    whileTyping(now, before) {
      const applyFormatters = (typed: TextWithCaret) =>
        formatters.reduce((text, format) => format(text, before), typed);
      const needsLatin = rulesNeedLatinDigits(now.text, (convert) => applyFormatters(convertDigits(now, convert)).text);
      return applyFormatters(needsLatin ? convertDigits(now, toLatinDigits) : now);
    },
    afterTyping: (typed) => rules.reduce(raiseToMinimum, typed),
    allowsPaste: !rules.some((rule) => findRuleKind(rule) === 'currency'),
  };
}

/** Returns the text, or the `min` of a "range" rule if the number in the text is lower. */
function raiseToMinimum(text: string, { range }: JsonMap): string {
  const min = isMap(range) ? toNumber(range.min) : undefined;
  return min && Number(text) < min ? String(min) : text;
}

function findRuleKind(rule: JsonMap): keyof typeof ruleReaders | undefined {
  return (Object.keys(ruleReaders) as (keyof typeof ruleReaders)[]).find((kind) => kind in rule);
}

function readRule(rule: JsonMap, report: Report): Formatter | Mask | undefined {
  const kind = findRuleKind(rule);
  return kind && readNestedAndReportOrThrow<Formatter | Mask>({ read: ruleReaders[kind] }, rule[kind], kind, report);
}

const MaskRule = record('Mask', { format: required(text()), filter: required(mapOf(text)()) });
const Currency = record('Currency', { length: integer(3), format: required(text()), filter: text('[0-9]') });
const Range = record('Range', { min: integer(), max: integer() });

/**
 * Maps the key of each rule to the function that reads the rule. If a rule has several of these keys, the first one in
 * this order is used.
 */
const ruleReaders = {
  mask: (rule: unknown) => new Mask(MaskRule.read(rule)),
  currency: createCurrencyFormatter,
  allow: (pattern: unknown): Formatter => keepMatches(new RegExp(text.read(pattern), 'g')),
  deny: (pattern: unknown): Formatter => removeMatches(new RegExp(text.read(pattern), 'g')),
  range: createRangeFormatter,
  noLeadingZeros: (): Formatter => withoutLeadingZeros,
};

/**
 * Matches emojis, and also symbols such as the euro sign, the trade mark sign and curly quotes. Doesn't match the
 * letters of any language, or the invisible characters that join them.
 */
const emojiPattern =
  /(?:(?![\p{L}\p{Nl}\u200c\u200d]|(?!\u20e3)\p{M})[\u00a9\u00ae\u2000-\u3300\u{1f000}-\u{1fbff}][\u200d\ufe0f]*)+/gu;

function removeMatches(pattern: RegExp): Formatter {
  const removeFrom = (part: string) => part.replace(pattern, '');
  return ({ text, caret }) => ({ text: removeFrom(text), caret: removeFrom(text.slice(0, caret)).length });
}

/** Removes everything that the pattern doesn't match. The pattern needs the flag "g". */
function keepMatches(pattern: RegExp): Formatter {
  const keepFrom = (part: string) => (part.match(pattern) ?? []).join('');
  return ({ text, caret }, before) => {
    const allowed = keepFrom(text);
    const isAllRemoved = text !== '' && allowed === '';
    // A pattern for the whole text, such as "^[0-9]{0,3}$", no longer matches at all once the shopper types one wrong
    // character. Undo the edit then, instead of deleting the whole text.
    if (isAllRemoved && keepFrom(before.text) !== '') return before;
    const allowedBeforeCaret = keepFrom(text.slice(0, caret));
    // Keep the caret inside the text. If the pattern contains "$", it can match more characters in the part before the
    // caret than in the whole text.
    return { text: allowed, caret: Math.min(allowed.length, allowedBeforeCaret.length) };
  };
}

const withoutLeadingZeros: Formatter = ({ text, caret }) => {
  const zeroCount = /^0+(?=.)/.exec(toLatinDigits(text))?.[0].length ?? 0;
  const rest = [...text].slice(zeroCount).join('');
  return { text: rest, caret: Math.max(0, caret - (text.length - rest.length)) };
};

/**
 * Allows whole numbers up to `max`. `min` is only applied when the shopper leaves the field. Otherwise, with a minimum
 * of 10, shoppers couldn't type "15", because the first digit alone is below the minimum.
 */
function createRangeFormatter(rule: unknown, report?: Report): Formatter {
  const { max = Number.POSITIVE_INFINITY } = Range.read(rule, report);
  return (now, before) => {
    if (now.text === '') return { text: '0', caret: 1 };
    const isWhole = /^\s*[+-]?\d+\s*$/.test(now.text);
    return isWhole && Number(now.text) <= max ? removeInitialZero(now, before) : before;
  };
}

/**
 * Formats an amount that is typed from right to left. With the format "#.###,##", the keys 5, 3 and 7 show 0,05, then
 * 0,53, then 5,37.
 */
function createCurrencyFormatter(rule: unknown, report?: Report): Formatter {
  const { length, format, filter } = Currency.read(rule, report);
  const digitPattern = new RegExp(filter);
  const maxDigits = format.split('#').length - 1;
  const isSeparator = (char: string) => char !== '#' && format.includes(char);
  const digitsIn = (part: string) => [...part].filter((char) => !isSeparator(char) && digitPattern.test(char)).join('');
  return (now, before) => {
    // Add zeros, so that the field always shows at least `length` digits. Example: if `length` is 3 and the shopper
    // types 5, the field shows "0,05".
    const digits = digitsIn(now.text).replace(/^0+/, '').padStart(length, '0');
    if (digits.length > maxDigits) return before;
    const text = fillFromRight(format, digits);
    const digitsAfterCaret = digitsIn(now.text.slice(now.caret)).length;
    return { text, caret: findCaret(text, digitsAfterCaret, isSeparator) };
  };
}

/**
 * Returns the caret position that has `count` digits after it. Next to a separator, two positions match. The one before
 * the separator is returned, so that Backspace deletes a digit: for 3 digits in "1.234", the result is 1, not 2.
 */
function findCaret(text: string, count: number, isSeparator: (char: string) => boolean): number {
  const positionsAfterDigits = [...text].flatMap((char, index) => (isSeparator(char) ? [] : [index + 1]));
  return positionsAfterDigits.at(-1 - count) ?? 0;
}

/**
 * Fills the "#" placeholders of a format with digits, from right to left. The unused beginning of the format is left
 * out: "#.###,##" with the digits 537 gives "5,37".
 */
function fillFromRight(format: string, digits: string): string {
  const remainingDigits = [...digits];
  let text = '';
  for (const char of [...format].reverse()) {
    if (remainingDigits.length === 0) break;
    text = `${char === '#' ? remainingDigits.pop() : char}${text}`;
  }
  return text;
}

/**
 * Limits the number of characters. An emoji counts as one character, even if it consists of several code points.
 * Characters beyond the limit are dropped where they are typed, not at the end of the text.
 */
function limitLength(maxLength: number): Formatter {
  return (now, before) => {
    const isDeletion = now.text.length < before.text.length;
    if (isDeletion || now.text.length <= maxLength) return now;
    const excess = splitIntoCharacters(now.text).length - maxLength;
    if (excess <= 0) return now;
    const beforeCaret = splitIntoCharacters(now.text.slice(0, now.caret));
    const allowed = beforeCaret.slice(0, Math.max(0, beforeCaret.length - excess)).join('');
    return { text: allowed + now.text.slice(now.caret), caret: allowed.length };
  };
}

export function splitIntoCharacters(text: string): string[] {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

let segmenter: Intl.Segmenter | undefined;
