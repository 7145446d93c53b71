import { findColorTokenByAnyName } from '../../design/colors';
import { type ColorToken, findSpaceTokenNearPixels, type SpaceToken, space } from '../../design/tokens';
import {
  anyValue,
  type Codec,
  type EnumerationCodec,
  type FieldCodec,
  mapOf,
  missingValue,
  type Report,
  real,
  required,
  text,
  withFieldFactory,
} from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseNumber } from '../../records/values';
import {
  createConvertingCodec,
  readBooleanOrTrueTextOrThrow,
  readIntegerTruncatingNumbersOrThrow,
  readMapOrJsonOrThrow,
  readWholeMillisecondsOrThrow,
  toTextOrThrowIfNull,
} from './convert';
import { node, nodes } from './node';
import { type Bindable, bindable, bindableList, getStartValue } from './reactiveValue';

export const Offset = record('Offset', { dx: required(real(0)), dy: required(real(0)) });
export type Offset = RecordOf<typeof Offset>;

/**
 * The codecs of component properties. In a document, a property is either a plain value, or bound to an entry of the
 * page's state.
 */
export const bound = {
  /** For URLs, dates and all texts that shoppers read. */
  text: bindable(text),
  /**
   * For texts that shoppers don't read, such as the value of an option or the data of a barcode. An object is converted
   * to its JSON string.
   */
  name: bindable(createConvertingCodec(toTextOrThrowIfNull)),
  real: bindable(real),
  integer: bindable(createConvertingCodec(readIntegerTruncatingNumbersOrThrow)),
  milliseconds: bindable(createConvertingCodec(readWholeMillisecondsOrThrow)),
  boolean: bindable(createConvertingCodec(readBooleanOrTrueTextOrThrow)),
  map: bindable(createConvertingCodec(readMapOrJsonOrThrow)),
  any: bindable(anyValue),
  node: bindable(node),
  texts: bindableList(text),
  integers: bindableList(createConvertingCodec(readIntegerTruncatingNumbersOrThrow)),
  maps: bindableList(createConvertingCodec(readMapOrJsonOrThrow)),
  nodes: bindable(nodes, 'values'),
  textMap: bindable(
    mapOf(withFieldFactory(createConvertingCodec((value) => (value === null ? null : toTextOrThrowIfNull(value))))),
  ),
  offset: bindable<Offset>(Offset),
  /** A colour, given as the name of its design token or as a name from older documents. */
  anyColor: bindable<ColorToken>(
    createConvertingCodec((value) => findColorTokenByAnyName(text.read(value)) ?? missingValue),
  ),
  /**
   * A spacing, given as the name of its design token. Older documents give pixels instead. A number without a matching
   * token counts as missing.
   */
  spacing: bindable<SpaceToken>(createConvertingCodec((value) => findSpaceToken(text.read(value)) ?? missingValue)),
  /** One of the names in an enumeration or in a set of design tokens. Any other name counts as missing. */
  oneOf: <N extends string>(kind: EnumerationCodec<N>) => bindable<N>(createKnownNameCodec(kind)),
};

/**
 * Creates a codec for a property that doesn't update when the page's state changes. If the document binds the property
 * to the state, the codec reads only the initial `value` that stands next to `reactivePath`.
 */
export function startValueOf<T>(codec: FieldCodec<Bindable<T>>): FieldCodec<T> {
  return withFieldFactory<T>({
    ...codec,
    read: (value, report) => getStartValue(codec.read(value, report)) as T,
    structure: ['written', codec],
  });
}

/**
 * Creates the codec of a child node that the parent draws itself, such as the price in a price tag. In documents, the
 * child is a complete node: `"price": { "type": "priceValue", "parameters": { "price": "$4.49" } }`. The parent gets
 * only the `parameters` of this node.
 */
export function parametersOfChildNode<T>(parameters: Codec<T>): FieldCodec<T> {
  const read = (value: unknown, report?: Report) => {
    // The page's state stores nodes in arrays, so a child that comes from the state is the first item of an array. If
    // the array is empty, the child counts as missing.
    const child: unknown = Array.isArray(value) ? value[0] : value;
    return child === undefined ? missingValue : parameters.read(readMapOrJsonOrThrow(child).parameters ?? {}, report);
  };
  // The child always has the same type, so the type isn't written.
  const write = (childParameters: T) => ({ parameters: parameters.write(childParameters) });
  // The generator of the manual reads `structure`, and lists this property as a node.
  const structureOfNode = ['written', node] as const;
  return withFieldFactory({ read, write, format: parameters.format, structure: structureOfNode });
}

/**
 * The codec of a property whose value is one of the names of an enumeration. Any other name counts as missing. The
 * property can't be bound to the page's state.
 */
export function knownNameOf<N extends string>(enumeration: EnumerationCodec<N>): FieldCodec<N> {
  return withFieldFactory(createKnownNameCodec(enumeration));
}

function findSpaceToken(name: string): SpaceToken | undefined {
  if (space.has(name)) return name;
  const pixels = parseNumber(name);
  return pixels ? findSpaceTokenNearPixels(pixels) : undefined;
}

/** Creates a codec for the names of an enumeration. Any other name counts as missing. */
function createKnownNameCodec<N extends string>({ has, names }: EnumerationCodec<N>): Codec<N> {
  const readMember = (value: unknown): N => {
    const name = text.read(value);
    return has(name) ? name : missingValue;
  };
  return { ...createConvertingCodec(readMember), structure: ['one of', names] };
}
