/** Formats a value as JSON. Objects and arrays that fit into `maxLineLength` stay on one line. */
export function formatJson(value: unknown, maxLineLength = Number.POSITIVE_INFINITY): string {
  return formatWithin(value, { maxLineLength, indent: '', column: 0 });
}

interface Place {
  /** The maximum length of a line. */
  readonly maxLineLength: number;
  /** The spaces at the start of the current line. */
  readonly indent: string;
  /** The column at which the value starts. */
  readonly column: number;
}

/** Formats a value on one line if it fits there. Otherwise each entry of the object or array gets lines of its own. */
function formatWithin(value: unknown, { maxLineLength, indent, column }: Place): string {
  const singleLine = formatOnOneLine(value);
  const hasEntries = typeof value === 'object' && value !== null && Object.keys(value).length > 0;
  if (!hasEntries || column + singleLine.length < maxLineLength) return singleLine;
  const innerIndent = `${indent}  `;
  const entries = Object.entries(value).map(([key, entry]) => {
    const name = Array.isArray(value) ? '' : `${JSON.stringify(key)}: `;
    return name + formatWithin(entry, { maxLineLength, indent: innerIndent, column: innerIndent.length + name.length });
  });
  const lines = `\n${innerIndent}${entries.join(`,\n${innerIndent}`)}\n${indent}`;
  return Array.isArray(value) ? `[${lines}]` : `{${lines}}`;
}

function formatOnOneLine(value: unknown): string {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(formatOnOneLine).join(', ')}]`;
  const entries = Object.entries(value).map(([key, entry]) => `${JSON.stringify(key)}: ${formatOnOneLine(entry)}`);
  return entries.length > 0 ? `{ ${entries.join(', ')} }` : '{}';
}

interface JsonToken {
  readonly text: string;
  readonly kind: 'key' | 'text' | 'value' | undefined;
}

/** Splits a JSON text into tokens, so that keys, strings and other values can have different colors. */
export function tokenizeJson(json: string): readonly JsonToken[] {
  const keyPattern = /("(?:[^"\\]|\\.)*")(?=:)/;
  const stringPattern = /("(?:[^"\\]|\\.)*")/;
  const otherValuePattern = /([\w.+-]+)/;
  const patterns = [keyPattern, stringPattern, otherValuePattern, /[^"\w.+-]+/].map(({ source }) => source);
  return [...json.matchAll(new RegExp(patterns.join('|'), 'g'))].map(([text, key, string, value]) => {
    if (key) return { text, kind: 'key' };
    if (string) return { text, kind: 'text' };
    return { text, kind: value ? 'value' : undefined };
  });
}
