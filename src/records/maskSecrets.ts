import { isMap } from './codecs';

/** Shown instead of a secret. */
export const mask = '•••';
const secretNamePattern =
  /token|secret|passw|passphrase|authorization|cookie|certificate|(private|api|write|dev)_?key/i;
/** Finds JSON Web Tokens: three parts in Base64, the first of which is a JSON object. */
const signedTokenPattern = /\beyJ[\w-]+\.[\w-]+\.[\w-]*/g;

/** Replaces passwords, tokens and keys, so that a value can be logged or displayed. Also finds them in JSON strings. */
export function maskSecrets<T>(value: T): T {
  return maskValue(value) as T;
}

function maskValue(value: unknown): unknown {
  if (typeof value === 'string') return maskText(value);
  if (Array.isArray(value)) return value.map(maskValue);
  if (!isMap(value)) return value;
  const entries = Object.entries(value);
  return Object.fromEntries(entries.map(([key, entry]) => [key, isSecretField(key, entry) ? mask : maskValue(entry)]));
}

function isSecretField(key: string, value: unknown): boolean {
  // An object named "tokens" contains design tokens, and `showPasswordText` and `hidePasswordText` are button labels,
  // so their values are not secret.
  if ((key === 'tokens' && isMap(value)) || /^(show|hide)PasswordText$/.test(key)) return false;
  return secretNamePattern.test(key) && Boolean(value);
}

function maskText(text: string): string {
  return maskJson(text) ?? maskNamedValues(text).replace(signedTokenPattern, mask);
}

/** Masks the secrets in a JSON string. Returns undefined for any other text, also for JSON that was cut off. */
function maskJson(text: string): string | undefined {
  const mayBeJson = /^\s*[{[]/.test(text);
  if (!mayBeJson) return undefined;
  try {
    return JSON.stringify(maskValue(JSON.parse(text)));
  } catch {
    return undefined;
  }
}

/**
 * Matches a parameter, such as `code=abc`: its name, the "=", and the value. The lookbehind only allows a match at the
 * start of a name. Without the lookbehind, the search in a long text without spaces would take very long.
 */
const parameterPattern = /(?<![\w%-])([\w%-]+)(=)[^&#\s"']+/g;
/**
 * Matches a field in JSON, such as `"code": "abc`: its name, the punctuation, and the value. The closing quote isn't
 * part of the match, because it is missing if the JSON was cut off.
 */
const jsonFieldPattern = /(?<![\w%-])([\w%-]+)("\s*:\s*")[^"]*/g;

/** Masks secrets in URLs, form data and incomplete JSON, even in the middle of a sentence. */
function maskNamedValues(text: string): string {
  const maskIfSecret = (whole: string, name: string, punctuation: string) =>
    secretNamePattern.test(name) || name === 'code' ? name + punctuation + mask : whole;
  return text.replace(jsonFieldPattern, maskIfSecret).replace(parameterPattern, maskIfSecret);
}
