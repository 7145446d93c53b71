/** A document that can't be read. `path` is the path of the invalid property within the document. */
export class ReadError extends Error {
  override name = 'ReadError';

  constructor(
    message: string,
    readonly path = '',
  ) {
    // Creating a stack trace would take longer than reading a component, and would only show code of the app.
    const limit = Error.stackTraceLimit;
    Error.stackTraceLimit = 0;
    super(message);
    Error.stackTraceLimit = limit;
    // The text that consoles print. In Firefox `stack` doesn't contain the message.
    this.stack = [this.name, path, message].filter(Boolean).join(': ');
  }

  withParentKey(key: string | number): ReadError {
    return new ReadError(this.message, this.path ? `${key}.${this.path}` : String(key));
  }
}

export function missingKeysError(keys: readonly string[]): ReadError {
  return new ReadError(`Required keys are missing: ${keys.join(', ')}.`);
}

export function wrongTypeError(expected: string, value: unknown): ReadError {
  return new ReadError(`Expected ${expected}, found ${typeName(value)}.`);
}

export function unsupportedValueError(names: readonly string[]): ReadError {
  return new ReadError(`It is not one of the supported values: ${names.join(', ')}`);
}

/** Returns the JSON type of a value, with its article. */
function typeName(value: unknown): string {
  if (value === null || value === undefined) return String(value);
  if (Array.isArray(value)) return 'an array';
  if (typeof value === 'object') return 'an object';
  if (value === Number.POSITIVE_INFINITY || value === Number.NEGATIVE_INFINITY) return 'an infinite number';
  return `a ${typeof value}`;
}
