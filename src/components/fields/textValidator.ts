import { type JsonMap, type Report, readEach, readNested, text } from '../../records/codecs';
import { chooseDigitConversion, keepDigits, toLatinDigits } from './digits';

/** What the rules of a field say of a text. */
export interface TextValidator {
  /** What is wrong with it: a message, which may be empty, or undefined when nothing is. */
  findError(text: string): string | undefined;
  /** The text with its digits as the rules want them: the backend may look at it by the same ones. */
  convertExpectedDigits(text: string): string;
}

/** What is typed into a field, if it is no common text. */
interface FieldKind {
  readonly isNumber?: boolean | undefined;
  readonly isSecret?: boolean | undefined;
}

interface ValidationRule {
  readonly message: string;
  isBrokenBy(text: string): boolean;
}

/**
 * The first key of each rule is "required" or a pattern for what must not be in the text, and its value is the message.
 * An empty field breaks only "required". A rule that can't be read is off.
 */
export function createTextValidator(
  rulesInDocument: readonly JsonMap[] = [],
  { isNumber = false, isSecret = false }: FieldKind,
  report: Report,
): TextValidator {
  const rules = readEach(
    rulesInDocument.filter((rule) => Object.keys(rule).length > 0),
    (rule, tell): ValidationRule => {
      const [[key, value]] = Object.entries(rule) as [[string, unknown]];
      const message = readNested(text, value, key, tell) ?? '';
      if (key === 'required') return { message, isBrokenBy: (typed) => typed.trim() === '' };
      const forbidden = new RegExp(key);
      return { message, isBrokenBy: (typed) => typed.trim() !== '' && forbidden.test(typed) };
    },
    report,
  );
  const digits = (typed: string, { isBrokenBy }: ValidationRule) =>
    // A password is typed again where no rule looks at it.
    isSecret && /\D/.test(toLatinDigits(typed))
      ? keepDigits
      : chooseDigitConversion(typed, (write) => (isBrokenBy(write(typed)) ? '' : write(typed)));
  const findError = (typed: string) => rules.find((rule) => rule.isBrokenBy(digits(typed, rule)(typed)))?.message;
  return {
    findError,
    convertExpectedDigits(typed) {
      const plain = toLatinDigits(typed);
      const isMeant = rules.some((rule) => digits(typed, rule) === toLatinDigits);
      return isMeant || (isNumber && findError(plain) === undefined) ? plain : typed;
    },
  };
}
