import { fieldKind, real, text } from '../../records/kinds';
import { converted, toInteger, toMap, toTruth } from '../nodes/convert';

/** The kinds of what actions are given. Documents write all of it as texts. */
export const parameter = {
  text,
  real,
  integer: fieldKind(converted(toInteger)),
  /** A JSON string. */
  map: fieldKind(converted(toMap)),
  /** "true" in any letter case. */
  truth: fieldKind(converted((value) => toTruth(text.read(value).toLowerCase()))),
  /** Only just "true" is true. */
  exactTruth: fieldKind<boolean>({ ...converted(toTruth), made: ['one of', ['true', 'false']] }),
  /** Texts with commas between them. */
  texts: fieldKind(converted<readonly string[]>((value) => text.read(value).split(','))),
};
