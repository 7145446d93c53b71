/** A document that can't be read. `path` is the path of the invalid property within the document. */
export class ReadError extends Error {
  override name = 'ReadError';

  constructor(
    message: string,
    readonly path = '',
  ) {
    // Skips the stack trace. Creating one takes longer than parsing a component, and it would only show the app's own
    // code, not the place of the error in the document.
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

export function unsupportedValueError(supportedNames: readonly string[]): ReadError {
  return new ReadError(`It is not one of the supported values: ${supportedNames.join(', ')}`);
}

/** Returns the JSON type of a value with "a" or "an" in front, for error messages. */
function typeName(value: unknown): string {
  if (value === null || value === undefined) return String(value);
  if (Array.isArray(value)) return 'an array';
  if (typeof value === 'object') return 'an object';
  if (value === Number.POSITIVE_INFINITY || value === Number.NEGATIVE_INFINITY) return 'an infinite number';
  return `a ${typeof value}`;
}
