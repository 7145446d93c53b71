import { resolveColorName } from '../../design/colors';
import { type ColorToken, findSpaceTokenForPixels, type SpaceToken, space } from '../../design/tokens';
import {
  anyValue,
  type Codec,
  type Enumeration,
  type FieldCodec,
  fieldCodec,
  mapOf,
  real,
  required,
  text,
} from '../../records/codecs';
import { type Fields, type RecordOf, type RecordType, record } from '../../records/record';
import { parseNumber } from '../../records/values';
import { createConvertingCodec, toBoolean, toInteger, toMap, toMilliseconds, toText } from './convert';
import { node, nodes } from './node';
import { type Bindable, bindable, bindableList, valueInDocument } from './reactiveValue';

export const Offset = record('Offset', { dx: required(real(0)), dy: required(real(0)) });
export type Offset = RecordOf<typeof Offset>;

/** The kinds of a component's properties. A document may write each value out or bind it to the page's state. */
export const bound = {
  /** Words, addresses, days. */
  text: bindable(text),
  /** What goes to the backend or is compared. An object counts as its JSON string. */
  name: bindable(createConvertingCodec(toText)),
  real: bindable(real),
  integer: bindable(createConvertingCodec(toInteger)),
  milliseconds: bindable(createConvertingCodec(toMilliseconds)),
  boolean: bindable(createConvertingCodec(toBoolean)),
  map: bindable(createConvertingCodec(toMap)),
  any: bindable(anyValue),
  node: bindable(node),
  texts: bindableList(text),
  integers: bindableList(createConvertingCodec(toInteger)),
  maps: bindableList(createConvertingCodec(toMap)),
  nodes: bindable(nodes, 'values'),
  textMap: bindable(mapOf(fieldCodec(createConvertingCodec((value) => (value === null ? null : toText(value)))))),
  offset: bindable<Offset>(Offset),
  /** A colour by its token, its token's member name or an older name. */
  anyColor: bindable<ColorToken>(createConvertingCodec((value) => resolveColorName(text.read(value)) as ColorToken)),
  /** A space by its token, or by a number of pixels in older documents. Some numbers have none. */
  spacing: bindable<SpaceToken>(createConvertingCodec((value) => findSpaceToken(text.read(value)) as SpaceToken)),
  /** A member of an enumeration or a design token. A name that the list lacks counts as not given. */
  oneOf: <N extends string>(kind: Enumeration<N>) => bindable<N>(createLenientCodec(kind)),
};

/** A property that documents may bind, but that doesn't follow the state: what is written beside the path counts. */
export function ignoreBinding<T>(codec: FieldCodec<Bindable<T>>): FieldCodec<T> {
  return fieldCodec<T>({
    ...codec,
    read: (value, report) => valueInDocument(codec.read(value, report)) as T,
    structure: ['written', codec],
  });
}

/** A node that only its parent draws. What counts of it are its parameters. */
export function parametersOfNode<F extends Fields>(type: RecordType<F>): FieldCodec<RecordOf<RecordType<F>>> {
  return fieldCodec<RecordOf<RecordType<F>>>({
    ...type,
    read(value, report) {
      // The page's state may hold one in a list, or none for a moment.
      const [part] = [value].flat();
      return part === undefined ? (undefined as never) : type.read(toMap(part).parameters ?? {}, report);
    },
    structure: ['written', node],
  });
}

/** A member that a document writes out and can't bind; here too an unknown name counts as not given. */
export function lenientEnumeration<N extends string>(enumeration: Enumeration<N>): FieldCodec<N> {
  return fieldCodec(createLenientCodec(enumeration));
}

function findSpaceToken(name: string): SpaceToken | undefined {
  if (space.has(name)) return name;
  const pixels = parseNumber(name);
  return pixels ? findSpaceTokenForPixels(pixels) : undefined;
}

function createLenientCodec<N extends string>({ has, names }: Enumeration<N>): Codec<N> {
  const member = (name: string) => (has(name) ? name : undefined) as N;
  return { ...createConvertingCodec((value) => member(text.read(value))), structure: ['one of', names] };
}
