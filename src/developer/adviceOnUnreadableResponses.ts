import type { Exchange } from '../network/dependencies';
import { mediaTypeOf } from '../network/send';

/**
 * Explains why the app can't read a response. The text quotes the response, so it must only appear on the developer's
 * own machine.
 */
export function explainUnreadableResponse({ request, response, text }: Exchange): string | undefined {
  // Without a response, `text` is an error message such as "TypeError: Failed to fetch".
  if (!response) return `There is no response: ${text.replace(/^\w+: /, '')}`;
  if (response.status === 204) return undefined;
  const type = mediaTypeOf(response);
  if (type !== 'application/json') {
    const found = type === '' ? 'none' : `"${type}"`;
    return `Expected the content type "application/json", found ${found}. The response begins with ${quoteShortened(text)}.`;
  }
  if (text !== '') return explainInvalidJson(text);
  // A request that changes something may be answered with only a status and an empty body.
  return request.method === 'GET' && response.ok ? 'The response is empty. Send at least {}.' : undefined;
}

function explainInvalidJson(text: string): string | undefined {
  const errorIndex = findJsonErrorIndex(text);
  if (errorIndex === undefined) return undefined;
  const lines = text.slice(0, errorIndex).split('\n');
  const place = `line ${lines.length}, column ${(lines.at(-1) ?? '').length + 1}`;
  return errorIndex === text.length
    ? `The JSON is incomplete: it ends at ${place}.`
    : `Invalid JSON at ${place}: ${quoteShortened(text.slice(errorIndex))}.`;
}

/**
 * Returns a warning that quotes the first word with a replacement character (U+FFFD). This character appears when a
 * response isn't encoded in UTF-8.
 */
export function describeInvalidEncoding(text: string): readonly string[] {
  const [word] = /[^"\s]*\ufffd[^"\s]*/.exec(text) ?? [];
  return word === undefined ? [] : [`The response is not encoded in UTF-8: ${quoteShortened(word)}.`];
}

/** Returns a value in quotation marks, shortened to one line. */
export function quoteShortened(value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  const line = text.trim().replace(/\s+/g, ' ');
  return `"${line.slice(0, 250)}${line.length > 250 ? '…' : ''}"`;
}

/**
 * Returns the position at which a text stops being valid JSON, or undefined if it is valid. The browser's own error
 * message can't be used, because some browsers leave out the position.
 */
function findJsonErrorIndex(text: string): number | undefined {
  try {
    JSON.parse(text);
    return undefined;
  } catch {
    return findMisplacedToken(text);
  }
}

type TokenKind = 'opening' | 'closing' | 'separator' | 'value' | 'invalid';

/**
 * Matches the tokens of JSON: texts such as "a \"b\"", numbers such as -1.5e3, constants, and single characters such as
 * "{". Characters that aren't allowed outside a text are matched as tokens, too.
 */
const tokenPattern = /"(?:[^"\\\p{Cc}]|\\.)*"|-?\d[\d.]*(?:[eE][+-]?\d+)?|true|false|null|\S/gu;

/** Returns the position of the first token that isn't allowed in its place, or the end of the text if there is none. */
function findMisplacedToken(text: string): number {
  let depth = 0;
  let previous: TokenKind | undefined;
  for (const { 0: token, index } of text.matchAll(tokenPattern)) {
    const kind = kindOfToken(token);
    const isAfterDocument = previous !== undefined && depth === 0;
    if (isAfterDocument || !canFollow(previous, kind)) return index;
    if (kind === 'opening') depth++;
    if (kind === 'closing') depth--;
    previous = kind;
  }
  return text.length;
}

function kindOfToken(token: string): TokenKind {
  if (/[{[]/.test(token[0] ?? '')) return 'opening';
  if (/[}\]]/.test(token[0] ?? '')) return 'closing';
  if (/[,:]/.test(token[0] ?? '')) return 'separator';
  // A single character is only a value if it is a digit. A single quotation mark, for example, is the start of an
  // unterminated string.
  return token.length > 1 || /\d/.test(token) ? 'value' : 'invalid';
}

/** Whether a token may follow the previous one. "," and ":" are treated alike, so mixing them up isn't noticed. */
function canFollow(previous: TokenKind | undefined, next: TokenKind): boolean {
  const isAfterValue = previous === 'value' || previous === 'closing';
  if (next === 'invalid') return false;
  if (next === 'separator') return isAfterValue;
  if (next === 'closing') return previous !== undefined && previous !== 'separator';
  return !isAfterValue;
}
