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
  // These are not secrets: an object named "tokens" contains design tokens, and `showPasswordText` and
  // `hidePasswordText` are button labels.
  if ((key === 'tokens' && isMap(value)) || /^(show|hide)PasswordText$/.test(key)) return false;
  return secretNamePattern.test(key) && Boolean(value);
}

function maskText(text: string): string {
  if (/^\s*[{[]/.test(text)) {
    try {
      return JSON.stringify(maskValue(JSON.parse(text)));
    } catch {
      // The JSON is incomplete, but may contain secrets all the same.
    }
  }
  // Masks secrets in URLs and form data, even in the middle of a sentence, such as "...?code=abc&x=1".
  const withoutSecrets = text.replace(
    /(?<![\w%-])([\w%-]+)(=|"\s*:\s*")((?<=")[^"]*|[^&#\s"']+)/g,
    (whole, key, sign) => (secretNamePattern.test(key) || key === 'code' ? key + sign + mask : whole),
  );
  return withoutSecrets.replace(signedTokenPattern, mask);
}
