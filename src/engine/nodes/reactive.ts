import { type FieldKind, fieldKind, isMap, type Kind, listOf, type Report, readPart, text } from '../../records/kinds';

/**
 * A property that follows an entry of the page's state. `value` is what holds until the state has that entry.
 * A property that the document writes out is no ReactiveValue: it is just its value.
 */
export class ReactiveValue<T> {
  constructor(
    readonly value: T | undefined,
    readonly reactivePath: string,
    /** Turns a state value into the property's kind; throws when it can't. */
    readonly convert: (value: unknown, report?: Report) => T | undefined,
  ) {}
}

export type Bindable<T> = T | ReactiveValue<T>;

/** The value that the document writes, also where the property follows the page's state. */
export function writtenIn<T>(value: Bindable<T> | undefined): T | undefined {
  return value instanceof ReactiveValue ? value.value : value;
}

/** A kind whose values a document may write out, or bind with `{"value": ..., "reactivePath": "..."}`. */
export function bindable<T>(kind: Kind<T>, valueKey: 'value' | 'values' = 'value'): FieldKind<Bindable<T>> {
  return fieldKind<Bindable<T>>({
    read(value, report) {
      if (!isBinding(value)) return kind.read(value, report);
      const { reactivePath, [valueKey]: written } = value;
      const path = (reactivePath ?? undefined) && readPart(text, reactivePath, 'reactivePath', report);
      if (path === undefined) return kind.read(written, report);
      // Without a value that can be read it still follows the state.
      return new ReactiveValue(readPart(kind, written, valueKey, report), path, kind.read);
    },
    write(value) {
      if (!(value instanceof ReactiveValue)) return kind.write(value);
      return {
        [valueKey]: value.value === undefined ? undefined : kind.write(value.value),
        reactivePath: value.reactivePath,
      };
    },
    text(value) {
      const written = writtenIn(value);
      return written === undefined ? 'null' : kind.text(written);
    },
    made: ['bound', kind],
  });
}

export function bindableList<T>(item: Kind<T>): FieldKind<Bindable<readonly T[]>> {
  return bindable<readonly T[]>(listOf(item), 'values');
}

function isBinding(value: unknown): value is { reactivePath: unknown; value?: unknown; values?: unknown } {
  return isMap(value) && Object.hasOwn(value, 'reactivePath');
}
