import {
  type Codec,
  type FieldCodec,
  isMap,
  listOf,
  type Report,
  readNestedAndReportOrThrow,
  text,
  withFieldFactory,
} from '../../records/codecs';

/**
 * A property that is bound to an entry of the page's state. `value` is used until the state has that entry. Properties
 * that are not bound are plain values, not instances of this class.
 */
export class ReactiveValue<T> {
  constructor(
    readonly value: T | undefined,
    readonly reactivePath: string,
    /** Converts a value of the state to the property's type. Throws if that is impossible. */
    readonly convert: (value: unknown, report?: Report) => T | undefined,
  ) {}
}

export type Bindable<T> = T | ReactiveValue<T>;

/** Returns the value that the document gives, even if the property is bound to the state. */
export function fixedOrStartValue<T>(value: Bindable<T> | undefined): T | undefined {
  return value instanceof ReactiveValue ? value.value : value;
}

/** A field whose value can also be bound to the page's state, with `{"value": ..., "reactivePath": "..."}`. */
export function bindable<T>(codec: Codec<T>, valueKey: 'value' | 'values' = 'value'): FieldCodec<Bindable<T>> {
  const readBinding = ({ reactivePath, [valueKey]: startValue }: Binding, report?: Report): Bindable<T> => {
    const hasPath = reactivePath !== null && reactivePath !== undefined;
    const path = hasPath ? readNestedAndReportOrThrow(text, reactivePath, 'reactivePath', report) : undefined;
    if (path === undefined) return codec.read(startValue, report);
    // An invalid start value is reported, and the binding still works.
    return new ReactiveValue(readNestedAndReportOrThrow(codec, startValue, valueKey, report), path, codec.read);
  };
  return withFieldFactory<Bindable<T>>({
    read: (value, report) => (isBinding(value) ? readBinding(value, report) : codec.read(value, report)),
    write(value) {
      if (!(value instanceof ReactiveValue)) return codec.write(value);
      return {
        [valueKey]: value.value === undefined ? undefined : codec.write(value.value),
        reactivePath: value.reactivePath,
      };
    },
    format(value) {
      const documentValue = fixedOrStartValue(value);
      return documentValue === undefined ? 'null' : codec.format(documentValue);
    },
    structure: ['bound', codec],
  });
}

export function bindableList<T>(item: Codec<T>): FieldCodec<Bindable<readonly T[]>> {
  return bindable<readonly T[]>(listOf(item), 'values');
}

interface Binding {
  readonly reactivePath: unknown;
  readonly value?: unknown;
  readonly values?: unknown;
}

function isBinding(value: unknown): value is Binding {
  return isMap(value) && Object.hasOwn(value, 'reactivePath');
}
