import {
  type Codec,
  type FieldCodec,
  fieldCodec,
  isMap,
  listOf,
  type Report,
  readNested,
  text,
} from '../../records/codecs';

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
export function valueInDocument<T>(value: Bindable<T> | undefined): T | undefined {
  return value instanceof ReactiveValue ? value.value : value;
}

/** A kind whose values a document may write out, or bind with `{"value": ..., "reactivePath": "..."}`. */
export function bindable<T>(codec: Codec<T>, valueKey: 'value' | 'values' = 'value'): FieldCodec<Bindable<T>> {
  return fieldCodec<Bindable<T>>({
    read(value, report) {
      if (!isBinding(value)) return codec.read(value, report);
      const { reactivePath, [valueKey]: written } = value;
      const path = (reactivePath ?? undefined) && readNested(text, reactivePath, 'reactivePath', report);
      if (path === undefined) return codec.read(written, report);
      // Without a value that can be read it still follows the state.
      return new ReactiveValue(readNested(codec, written, valueKey, report), path, codec.read);
    },
    write(value) {
      if (!(value instanceof ReactiveValue)) return codec.write(value);
      return {
        [valueKey]: value.value === undefined ? undefined : codec.write(value.value),
        reactivePath: value.reactivePath,
      };
    },
    format(value) {
      const written = valueInDocument(value);
      return written === undefined ? 'null' : codec.format(written);
    },
    structure: ['bound', codec],
  });
}

export function bindableList<T>(item: Codec<T>): FieldCodec<Bindable<readonly T[]>> {
  return bindable<readonly T[]>(listOf(item), 'values');
}

function isBinding(value: unknown): value is { reactivePath: unknown; value?: unknown; values?: unknown } {
  return isMap(value) && Object.hasOwn(value, 'reactivePath');
}
