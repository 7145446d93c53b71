/** Formats a value as JSON. Objects and arrays that fit into `maxColumns` stay on one line. */
export function formatJson(
  value: unknown,
  maxColumns = Number.POSITIVE_INFINITY,
  indent = '',
  before = indent.length,
): string {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const isList = Array.isArray(value);
  const fits = maxColumns === Number.POSITIVE_INFINITY || before + formatJson(value).length < maxColumns;
  const deeper = `${indent}  `;
  const parts = Object.entries(value).map(([key, item]) => {
    const name = isList ? '' : `${JSON.stringify(key)}: `;
    return name + formatJson(item, fits ? undefined : maxColumns, deeper, deeper.length + name.length);
  });
  const [open, close] = isList ? '[]' : '{}';
  if (parts.length === 0) return `${open}${close}`;
  if (!fits) return `${open}\n${deeper}${parts.join(`,\n${deeper}`)}\n${indent}${close}`;
  return isList ? `[${parts.join(', ')}]` : `{ ${parts.join(', ')} }`;
}

interface JsonToken {
  readonly text: string;
  readonly kind: 'key' | 'text' | 'value' | undefined;
}

/** Splits a JSON text into tokens, so that keys, strings and other values can have different colors. */
export function tokenizeJson(json: string): readonly JsonToken[] {
  return [...json.matchAll(/("(?:[^"\\]|\\.)*")(?=:)|("(?:[^"\\]|\\.)*")|([\w.+-]+)|[^"\w.+-]+/g)].map(
    ([text, key, string, value]) => ({ text, kind: key ? 'key' : string ? 'text' : value ? 'value' : undefined }),
  );
}
