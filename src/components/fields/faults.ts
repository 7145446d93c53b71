import { type JsonMap, type Report, readEach, readNested, text } from '../../records/codecs';
import { asTyped, digitsFor, plainDigits } from './digits';

/** What the rules of a field say of a text. */
export interface Check {
  /** What is wrong with it: a message, which may be empty, or undefined when nothing is. */
  faultIn(text: string): string | undefined;
  /** The text with its digits as the rules want them: the backend may look at it by the same ones. */
  written(text: string): string;
}

/** What is typed into a field, if it is no common text. */
interface Kind {
  readonly isNumber?: boolean | undefined;
  readonly isSecret?: boolean | undefined;
}

interface Rule {
  readonly message: string;
  breaks(text: string): boolean;
}

/**
 * The first key of each rule is "required" or a pattern for what must not be in the text, and its value is the message.
 * An empty field breaks only "required". A rule that can't be read is off.
 */
export function checkOf(
  documents: readonly JsonMap[] = [],
  { isNumber = false, isSecret = false }: Kind,
  report: Report,
): Check {
  const rules = readEach(
    documents.filter((rule) => Object.keys(rule).length > 0),
    (rule, tell): Rule => {
      const [[key, value]] = Object.entries(rule) as [[string, unknown]];
      const message = readNested(text, value, key, tell) ?? '';
      if (key === 'required') return { message, breaks: (typed) => typed.trim() === '' };
      const forbidden = new RegExp(key);
      return { message, breaks: (typed) => typed.trim() !== '' && forbidden.test(typed) };
    },
    report,
  );
  const digits = (typed: string, { breaks }: Rule) =>
    // A password is typed again where no rule looks at it.
    isSecret && /\D/.test(plainDigits(typed))
      ? asTyped
      : digitsFor(typed, (write) => (breaks(write(typed)) ? '' : write(typed)));
  const faultIn = (typed: string) => rules.find((rule) => rule.breaks(digits(typed, rule)(typed)))?.message;
  return {
    faultIn,
    written(typed) {
      const plain = plainDigits(typed);
      const isMeant = rules.some((rule) => digits(typed, rule) === plainDigits);
      return isMeant || (isNumber && faultIn(plain) === undefined) ? plain : typed;
    },
  };
}
