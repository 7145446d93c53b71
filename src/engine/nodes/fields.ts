import { resolveColorName } from '../../design/colors';
import { type ColorToken, type SpaceToken, space, spaceFor } from '../../design/tokens';
import { type FieldKind, fieldKind, type Kind, mapOf, type Names, real } from '../../records/kinds';
import { converted, parseReal, toInteger, toMap, toMilliseconds, toReal, toText, toTruth, toWords } from './convert';
import { node, nodes } from './node';
import { type Bindable, bindable, bindableList, writtenIn } from './reactive';

/**
 * The kinds of a component's properties. A document may write each value out or bind it to the page's state,
 * and may give it in another kind: the number 5 for a text, the text "12" for a number.
 */
export const bound = {
  /** Words, addresses, days. An object is none of them, and its source is nothing for shoppers to read. */
  text: bindable(converted(toWords)),
  /** What goes to the backend or is compared. An object counts as its JSON text. */
  name: bindable(converted(toText)),
  real: bindable(converted(toReal)),
  integer: bindable(converted(toInteger)),
  milliseconds: bindable(converted(toMilliseconds)),
  truth: bindable(converted(toTruth)),
  map: bindable(converted(toMap)),
  any: bindable(converted((value) => value)),
  node: bindable(node),
  texts: bindableList(converted(toWords)),
  integers: bindableList(converted(toInteger)),
  maps: bindableList(converted(toMap)),
  nodes: bindable(nodes, 'values'),
  textMap: bindable(mapOf(fieldKind(converted((value) => (value === null ? null : toText(value)))))),
  offset: bindable<Offset>(converted(toOffset)),
  /** A colour by its token, its token's member name or an older name. */
  anyColor: bindable<ColorToken>(converted((value) => resolveColorName(value) as ColorToken)),
  /** A space by its token, or by a number of pixels in older documents. Anything else adds no space. */
  spacing: unfailing(bindable<SpaceToken>(converted((value) => toSpace(value) as SpaceToken))),
  /** A member of an enumeration or a design token. A name that the list lacks counts as not given. */
  oneOf: <N extends string>(kind: Names<N>) => bindable<N>(lenient(kind)),
};

/** A property that documents may bind, but that doesn't follow the state: what is written beside the path counts. */
export function written<T>(kind: FieldKind<Bindable<T>>): FieldKind<T> {
  return fieldKind<T>({ ...kind, read: (value) => writtenIn(kind.read(value)) as T, made: ['written', kind] });
}

/** Any value, as its text. */
export const asText = fieldKind(converted(toText));

export interface Offset {
  readonly dx: number;
  readonly dy: number;
}

/** A member that a document writes out and can't bind; here too an unknown name counts as not given. */
export function plain<N extends string>(kind: Names<N>): FieldKind<N> {
  return fieldKind(lenient(kind));
}

function toSpace(value: unknown): SpaceToken | undefined {
  if (space.has(value)) return value;
  const pixels = typeof value === 'string' ? parseReal(value) : value;
  return typeof pixels === 'number' && pixels !== 0 ? spaceFor(pixels) : undefined;
}

function toOffset(value: unknown): Offset {
  const { dx, dy } = toMap(value);
  return { dx: real.read(dx), dy: real.read(dy) };
}

function lenient<N extends string>({ has, names }: Names<N>): Kind<N> {
  return { ...converted((value) => (has(value) ? value : undefined) as N), made: ['one of', names] };
}

function unfailing<T>(kind: Kind<T>): FieldKind<T> {
  const read = (value: unknown) => {
    try {
      return kind.read(value);
    } catch {
      return undefined as T;
    }
  };
  return fieldKind({ ...kind, read });
}
