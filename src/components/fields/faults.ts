import { type JsonMap, type Report, readEach, readPart, text } from '../../records/kinds';

/** What is wrong with a text: a message, which may be empty, or undefined when nothing is. */
export type Check = (typed: string) => string | undefined;

/**
 * The first key of each rule is "required" or a pattern for what must not be in the text, and its value is the message.
 * An empty field breaks only "required". A rule that can't be read is off.
 */
export function checkOf(rules: readonly JsonMap[] = [], report: Report): Check {
  const checks = readEach(
    rules.filter((rule) => Object.keys(rule).length > 0),
    (rule, tell): Check => {
      const [[key, value]] = Object.entries(rule) as [[string, unknown]];
      const message = readPart(text, value, key, tell) ?? '';
      if (key === 'required') return (typed) => (typed.trim() === '' ? message : undefined);
      const forbidden = new RegExp(key);
      return (typed) => (typed.trim() !== '' && forbidden.test(typed) ? message : undefined);
    },
    report,
  );
  return (typed) => {
    for (const check of checks) {
      const fault = check(typed);
      if (fault !== undefined) return fault;
    }
    return undefined;
  };
}
