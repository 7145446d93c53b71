import {
  type Codec,
  type FieldCodec,
  isMap,
  type JsonMap,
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

/**
 * Returns the fixed value of a property. If the property is bound to the state, returns the start value from the
 * document, not the current value of the state.
 */
export function getStartValue<T>(value: Bindable<T> | undefined): T | undefined {
  return value instanceof ReactiveValue ? value.value : value;
}

/**
 * Creates the codec of a property that is either a plain value or bound to the page's state. A bound property looks
 * like `{"value": 5, "reactivePath": "amount"}`. For lists, `valueKey` is "values".
 */
export function bindable<T>(codec: Codec<T>, valueKey: 'value' | 'values' = 'value'): FieldCodec<Bindable<T>> {
  return withFieldFactory<Bindable<T>>({
    read: (value, report) =>
      isBinding(value) ? readBinding(codec, value, valueKey, report) : codec.read(value, report),
    write: (value) => (value instanceof ReactiveValue ? writeBinding(codec, value, valueKey) : codec.write(value)),
    format(value) {
      const documentValue = getStartValue(value);
      return documentValue === undefined ? 'null' : codec.format(documentValue);
    },
    structure: ['bound', codec],
  });
}

function isBinding(value: unknown): value is JsonMap {
  return isMap(value) && Object.hasOwn(value, 'reactivePath');
}

function readBinding<T>(codec: Codec<T>, binding: JsonMap, valueKey: string, report?: Report): Bindable<T> {
  const { reactivePath, [valueKey]: startValue } = binding;
  const hasPath = reactivePath !== null && reactivePath !== undefined;
  const path = hasPath ? readNestedAndReportOrThrow(text, reactivePath, 'reactivePath', report) : undefined;
  if (path === undefined) return codec.read(startValue, report);
  // If the start value is invalid, report the error, but keep the binding.
  return new ReactiveValue(readNestedAndReportOrThrow(codec, startValue, valueKey, report), path, codec.read);
}

function writeBinding<T>(codec: Codec<T>, { value, reactivePath }: ReactiveValue<T>, valueKey: string): JsonMap {
  return { [valueKey]: value === undefined ? undefined : codec.write(value), reactivePath };
}

export function bindableList<T>(item: Codec<T>): FieldCodec<Bindable<readonly T[]>> {
  return bindable<readonly T[]>(listOf(item), 'values');
}
