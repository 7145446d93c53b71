import { type JsonMap, type Report, readNestedAndReportOrThrow, readValidEntries, text } from '../../records/codecs';
import { rulesNeedLatinDigits, toLatinDigits } from './digits';

/** Checks a text by the rules of a field. */
export interface TextValidator {
  /** Returns the error message, which may be empty, or undefined if the text is valid. */
  findError(text: string): string | undefined;
  /**
   * Converts digits such as "٣" to Latin digits if the rules only accept Latin digits. The backend can apply the same
   * rules, and would then refuse other digits.
   */
  convertExpectedDigits(text: string): string;
}

/**
 * Whether a field is for numbers or for a password. The kind of the field decides whether digits such as "٣" are
 * converted to Latin digits.
 */
interface FieldKind {
  readonly isNumber?: boolean | undefined;
  readonly isSecret?: boolean | undefined;
}

interface ValidationRule {
  readonly message: string;
  isBrokenBy(text: string): boolean;
}

/**
 * Creates a validator from the rules in a document. The first key of a rule is "required" or a regular expression for
 * text that is not allowed, and its value is the error message. Regular expressions aren't applied to an empty field.
 * Invalid rules are ignored.
 */
export function createTextValidator(
  rulesInDocument: readonly JsonMap[] = [],
  { isNumber = false, isSecret = false }: FieldKind,
  report: Report,
): TextValidator {
  const nonEmptyRules = rulesInDocument.filter((rule) => Object.keys(rule).length > 0);
  const rules = readValidEntries(nonEmptyRules, readValidationRule, report);
  const needsLatinDigits = (typed: string, rule: ValidationRule) => {
    // If a password contains letters, don't convert its digits to Latin digits. The sign-in page might not convert
    // them, and then the password wouldn't match.
    const isPasswordWithLetters = isSecret && /\D/.test(toLatinDigits(typed));
    return !isPasswordWithLetters && ruleNeedsLatinDigits(typed, rule);
  };
  const isBroken = (typed: string, rule: ValidationRule) =>
    rule.isBrokenBy(needsLatinDigits(typed, rule) ? toLatinDigits(typed) : typed);
  const findError = (typed: string) => rules.find((rule) => isBroken(typed, rule))?.message;
  return {
    findError,
    convertExpectedDigits(typed) {
      const latinText = toLatinDigits(typed);
      const isExpectedByRule = rules.some((rule) => needsLatinDigits(typed, rule));
      const isValidNumber = isNumber && findError(latinText) === undefined;
      return isExpectedByRule || isValidNumber ? latinText : typed;
    },
  };
}

/**
 * Whether the digits of the text must be converted to Latin digits before the rule is applied, because the rule doesn't
 * know digits such as "٣".
 */
function ruleNeedsLatinDigits(typed: string, { isBrokenBy }: ValidationRule): boolean {
  // A validation rule doesn't remove single characters: it allows either the whole text or nothing.
  const findAllowedText = (text: string) => (isBrokenBy(text) ? '' : text);
  return rulesNeedLatinDigits(typed, (convert) => findAllowedText(convert(typed)));
}

function readValidationRule(rule: JsonMap, report: Report): ValidationRule {
  const [[key, value]] = Object.entries(rule) as [[string, unknown]];
  const message = readNestedAndReportOrThrow(text, value, key, report) ?? '';
  if (key === 'required') return { message, isBrokenBy: (typed) => typed.trim() === '' };
  const forbiddenPattern = new RegExp(key);
  return { message, isBrokenBy: (typed) => typed.trim() !== '' && forbiddenPattern.test(typed) };
}
