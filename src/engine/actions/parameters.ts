import { type FieldKind, fieldKind, type Kind, text } from '../../records/kinds';
import { plainText } from '../../records/values';
import { toInteger, toMap, toReal, toTruth } from '../nodes/convert';

/** The kinds of what actions are given. Documents write all of it as texts. */
export const parameter = {
  text,
  real: written(toReal),
  integer: written(toInteger),
  /** A JSON text. */
  map: written(toMap),
  /** "true" in any letter case. */
  truth: written((value) => toTruth(text.read(value).toLowerCase())),
  /** Only just "true" is true. */
  exactTruth: fieldKind<boolean>({ ...written(toTruth), made: ['one of', ['true', 'false']] }),
  /** Texts with commas between them. */
  texts: written<readonly string[]>((value) => text.read(value).split(',')),
};

function written<T>(read: Kind<T>['read']): FieldKind<T> {
  return fieldKind<T>({ read, write: (value) => value, text: plainText });
}
