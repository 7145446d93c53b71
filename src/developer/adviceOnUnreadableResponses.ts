import type { Exchange } from '../network/dependencies';
import { mediaTypeOf } from '../network/send';

/**
 * Explains why the app can't read a response. The text quotes the response, so it must only appear on the developer's
 * own machine.
 */
export function explainUnreadableResponse({ request, response, text }: Exchange): string | undefined {
  if (!response) return `There is no response: ${text.replace(/^\w+: /, '')}`;
  if (response.status === 204) return undefined;
  const type = mediaTypeOf(response);
  if (type !== 'application/json') {
    const found = type === '' ? 'none' : `"${type}"`;
    return `Expected the content type "application/json", found ${found}. The response begins with ${quoteShortened(text)}.`;
  }
  // A request that changes something may be answered with only a status and an empty body.
  if (text === '')
    return request.method === 'GET' && response.ok ? 'The response is empty. Send at least {}.' : undefined;
  const end = findJsonErrorIndex(text);
  if (end === undefined) return undefined;
  const lines = text.slice(0, end).split('\n');
  const place = `line ${lines.length}, column ${(lines.at(-1) ?? '').length + 1}`;
  return end === text.length
    ? `The JSON is incomplete: it ends at ${place}.`
    : `Invalid JSON at ${place}: ${quoteShortened(text.slice(end))}.`;
}

/** Finds a word with letters that were lost because the response isn't encoded in UTF-8. */
export function describeInvalidUtf8(text: string): readonly string[] {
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

type TokenKind = 'opening' | 'closing' | 'separator' | 'value';

/**
 * Returns the position of the first token that isn't allowed in its place. If there is none, returns the position at
 * which the valid JSON ends.
 */
function findMisplacedToken(text: string): number {
  // The pattern is sticky: matching ends at the first text that isn't a token.
  const tokenPattern = /\s*("(?:[^"\\\p{Cc}]|\\.)*"|-?\d[\d.]*(?:[eE][+-]?\d+)?|true|false|null|[{}[\],:])/guy;
  let depth = 0;
  let end = 0;
  let previous: TokenKind = 'opening';
  for (const { 0: match, 1: token = '', index } of text.matchAll(tokenPattern)) {
    const kind = kindOfToken(token);
    const isAfterDocument = depth === 0 && end > 0;
    if (isAfterDocument || !canFollow(previous, kind)) return index + match.length - token.length;
    if (kind === 'opening') depth++;
    if (kind === 'closing') depth--;
    end = index + match.length;
    previous = kind;
  }
  const rest = text.slice(end);
  return end + rest.length - rest.trimStart().length;
}

function kindOfToken(token: string): TokenKind {
  if (/^[{[]/.test(token)) return 'opening';
  if (/^[}\]]/.test(token)) return 'closing';
  return /^[,:]/.test(token) ? 'separator' : 'value';
}

/** Whether a token may follow the previous one. Doesn't check whether a separator is the right one. */
function canFollow(previous: TokenKind, next: TokenKind): boolean {
  const isAfterValue = previous === 'value' || previous === 'closing';
  if (next === 'separator') return isAfterValue;
  if (next === 'closing') return previous !== 'separator';
  return !isAfterValue;
}
