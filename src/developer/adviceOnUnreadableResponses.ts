import type { Exchange } from '../network/dependencies';
import { mediaTypeOf } from '../network/send';

/** Why the app can make nothing of an answer, and what has come in its place. It quotes the answer: only for its developer. */
export function explainUnreadableResponse({ request, response, text }: Exchange): string | undefined {
  if (!response) return `There is no response: ${text.replace(/^\w+: /, '')}`;
  if (response.status === 204) return undefined;
  const type = mediaTypeOf(response);
  if (type !== 'application/json') {
    const found = type === '' ? 'none' : `"${type}"`;
    return `Expected the content type "application/json", found ${found}. The response begins with ${quoteShortened(text)}.`;
  }
  // Whoever changes something may be content with the status.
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

/** Letters that are lost because they were written in another way than the answer says. */
export function findInvalidUtf8(text: string): readonly string[] {
  const [word] = /[^"\s]*\ufffd[^"\s]*/.exec(text) ?? [];
  return word === undefined ? [] : [`The response is not encoded in UTF-8: ${quoteShortened(word)}.`];
}

/** As much of a value as fits into a line. */
export function quoteShortened(value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  const line = text.trim().replace(/\s+/g, ' ');
  return `"${line.slice(0, 250)}${line.length > 250 ? '…' : ''}"`;
}

/** Where a text stops being JSON, if it does. Each browser has words of its own for that, and some leave out the place. */
function findJsonErrorIndex(text: string): number | undefined {
  try {
    JSON.parse(text);
    return undefined;
  } catch {
    // It is looked for below.
  }
  const part = /\s*("(?:[^"\\\p{Cc}]|\\.)*"|-?\d[\d.]*(?:[eE][+-]?\d+)?|true|false|null|[{}[\],:])/guy;
  let depth = 0;
  let end = 0;
  let last: 'opening' | 'value' | 'sign' = 'opening';
  for (const { 0: found, 1: word = '', index } of text.matchAll(part)) {
    const isOpening = /^[{[]/.test(word);
    const isClosing = /^[}\]]/.test(word);
    const isSign = /^[,:]/.test(word);
    const fits = isSign ? last === 'value' : isClosing ? last !== 'sign' : last !== 'value';
    if (!fits || (depth === 0 && end > 0)) return index + found.length - word.length;
    depth += Number(isOpening) - Number(isClosing);
    end = index + found.length;
    last = isOpening ? 'opening' : isSign ? 'sign' : 'value';
  }
  return end + (/^\s*/.exec(text.slice(end))?.[0].length ?? 0);
}
