import { resolveColorName } from '../../design/colors';
import { type ColorToken, findSpaceTokenNearPixels, type SpaceToken, space } from '../../design/tokens';
import {
  anyValue,
  type Codec,
  type Enumeration,
  type FieldCodec,
  mapOf,
  missingValue,
  real,
  required,
  text,
  withFieldFactory,
} from '../../records/codecs';
import { type Fields, type RecordOf, type RecordType, record } from '../../records/record';
import { parseNumber } from '../../records/values';
import {
  convertToTextOrThrow,
  createConvertingCodec,
  parseMapOrThrow,
  readBooleanOrTrueText,
  truncateToIntegerOrThrow,
  truncateToMillisecondsOrThrow,
} from './convert';
import { node, nodes } from './node';
import { type Bindable, bindable, bindableList, fixedOrStartValue } from './reactiveValue';

export const Offset = record('Offset', { dx: required(real(0)), dy: required(real(0)) });
export type Offset = RecordOf<typeof Offset>;

/**
 * The types of component properties. Documents can write the value itself, or bind the property to an entry of the
 * page's state.
 */
export const bound = {
  /** For URLs, dates and all texts that shoppers read. */
  text: bindable(text),
  /** For values that are sent to the backend or compared. An object is converted to its JSON string. */
  name: bindable(createConvertingCodec(convertToTextOrThrow)),
  real: bindable(real),
  integer: bindable(createConvertingCodec(truncateToIntegerOrThrow)),
  milliseconds: bindable(createConvertingCodec(truncateToMillisecondsOrThrow)),
  boolean: bindable(createConvertingCodec(readBooleanOrTrueText)),
  map: bindable(createConvertingCodec(parseMapOrThrow)),
  any: bindable(anyValue),
  node: bindable(node),
  texts: bindableList(text),
  integers: bindableList(createConvertingCodec(truncateToIntegerOrThrow)),
  maps: bindableList(createConvertingCodec(parseMapOrThrow)),
  nodes: bindable(nodes, 'values'),
  textMap: bindable(
    mapOf(withFieldFactory(createConvertingCodec((value) => (value === null ? null : convertToTextOrThrow(value))))),
  ),
  offset: bindable<Offset>(Offset),
  /** A colour, by the name of its design token or by a name from older documents. */
  anyColor: bindable<ColorToken>(createConvertingCodec((value) => resolveColorName(text.read(value)) ?? missingValue)),
  /**
   * A space, by the name of its design token. Older documents give pixels; a number without a matching token counts as
   * missing.
   */
  spacing: bindable<SpaceToken>(createConvertingCodec((value) => findSpaceToken(text.read(value)) ?? missingValue)),
  /** A member of an enumeration or a design token. An unknown name counts as missing. */
  oneOf: <N extends string>(kind: Enumeration<N>) => bindable<N>(createLenientCodec(kind)),
};

/**
 * A property that accepts a binding but ignores changes of the state. It keeps the `value` that the document gives next
 * to the `reactivePath`.
 */
export function ignoreBinding<T>(codec: FieldCodec<Bindable<T>>): FieldCodec<T> {
  return withFieldFactory<T>({
    ...codec,
    read: (value, report) => fixedOrStartValue(codec.read(value, report)) as T,
    structure: ['written', codec],
  });
}

/**
 * A child that only its parent can draw, such as the price in a price tag. Documents write it as a node, of which only
 * the parameters are read.
 */
export function parametersOfChildNode<F extends Fields>(type: RecordType<F>): FieldCodec<RecordOf<RecordType<F>>> {
  return withFieldFactory<RecordOf<RecordType<F>>>({
    ...type,
    read(value, report) {
      // An entry of the page's state holds its nodes in an array, which is empty until the entry is set.
      const child: unknown = Array.isArray(value) ? value[0] : value;
      if (child === undefined) return missingValue;
      return type.read(parseMapOrThrow(child).parameters ?? {}, report);
    },
    // The manual describes the field as a node.
    structure: ['written', node],
  });
}

/** A member of an enumeration that can't be bound to the state. An unknown name counts as missing. */
export function memberOrMissing<N extends string>(enumeration: Enumeration<N>): FieldCodec<N> {
  return withFieldFactory(createLenientCodec(enumeration));
}

function findSpaceToken(name: string): SpaceToken | undefined {
  if (space.has(name)) return name;
  const pixels = parseNumber(name);
  return pixels ? findSpaceTokenNearPixels(pixels) : undefined;
}

/** Creates a codec for the members of an enumeration. Any other name counts as missing. */
function createLenientCodec<N extends string>({ has, names }: Enumeration<N>): Codec<N> {
  const readMember = (value: unknown): N => {
    const name = text.read(value);
    return has(name) ? name : missingValue;
  };
  return { ...createConvertingCodec(readMember), structure: ['one of', names] };
}
