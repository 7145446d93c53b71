/** Formats a value as JSON. Objects and arrays that fit into `maxColumns` stay on one line. */
export function formatJson(value: unknown, maxColumns = Number.POSITIVE_INFINITY): string {
  return formatAt(value, { maxColumns, indent: '', column: 0 });
}

interface Place {
  /** The maximum length of a line. With infinity, the whole value stays on one line. */
  readonly maxColumns: number;
  /** The spaces at the start of the current line. */
  readonly indent: string;
  /** The column at which the value starts. */
  readonly column: number;
}

function formatAt(value: unknown, { maxColumns, indent, column }: Place): string {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const isArray = Array.isArray(value);
  const [open, close] = isArray ? ['[', ']'] : ['{', '}'];
  const fitsInLine = maxColumns === Number.POSITIVE_INFINITY || column + formatJson(value).length < maxColumns;
  const innerIndent = `${indent}  `;
  const items = Object.entries(value).map(([key, item]) => {
    const name = isArray ? '' : `${JSON.stringify(key)}: `;
    const place = {
      maxColumns: fitsInLine ? Number.POSITIVE_INFINITY : maxColumns,
      indent: innerIndent,
      column: innerIndent.length + name.length,
    };
    return name + formatAt(item, place);
  });
  if (items.length === 0) return `${open}${close}`;
  if (!fitsInLine) return `${open}\n${innerIndent}${items.join(`,\n${innerIndent}`)}\n${indent}${close}`;
  return isArray ? `[${items.join(', ')}]` : `{ ${items.join(', ')} }`;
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
