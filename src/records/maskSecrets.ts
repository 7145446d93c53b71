import { isMap } from './codecs';

/** In the place of what nobody may see. */
export const mask = '•••';
const secretNamePattern =
  /token|secret|passw|passphrase|authorization|cookie|certificate|(private|api|write|dev)_?key/i;
/** Whatever it is called: three parts, of which the first is a JSON object in Base64. */
const signedTokenPattern = /\beyJ[\w-]+\.[\w-]+\.[\w-]*/g;

/** The same without passwords, tokens and keys, for logs and screens. Texts may hold JSON. */
export function maskSecrets<T>(value: T): T {
  return maskValue(value) as T;
}

function maskValue(value: unknown): unknown {
  if (typeof value === 'string') return maskText(value);
  if (Array.isArray(value)) return value.map(maskValue);
  if (!isMap(value)) return value;
  const entries = Object.entries(value);
  return Object.fromEntries(entries.map(([key, own]) => [key, isSecretField(key, own) ? mask : maskValue(own)]));
}

function isSecretField(key: string, value: unknown): boolean {
  // Page documents name design tokens and the words on a password field.
  if ((key === 'tokens' && isMap(value)) || /^(show|hide)PasswordText$/.test(key)) return false;
  return secretNamePattern.test(key) && Boolean(value);
}

function maskText(text: string): string {
  if (/^\s*[{[]/.test(text)) {
    try {
      return JSON.stringify(maskValue(JSON.parse(text)));
    } catch {
      // An answer that broke off holds them all the same.
    }
  }
  // Addresses and forms, also in the middle of a sentence: "...?code=abc&x=1".
  const withoutSecrets = text.replace(
    /(?<![\w%-])([\w%-]+)(=|"\s*:\s*")((?<=")[^"]*|[^&#\s"']+)/g,
    (whole, key, sign) => (secretNamePattern.test(key) || key === 'code' ? key + sign + mask : whole),
  );
  return withoutSecrets.replace(signedTokenPattern, mask);
}
