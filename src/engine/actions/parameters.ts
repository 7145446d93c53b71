import { fieldCodec, real, text } from '../../records/codecs';
import { converted, toInteger, toMap, toTruth } from '../nodes/convert';

/** The kinds of what actions are given. Documents write all of it as texts. */
export const parameter = {
  text,
  real,
  integer: fieldCodec(converted(toInteger)),
  /** A JSON string. */
  map: fieldCodec(converted(toMap)),
  /** "true" in any letter case. */
  truth: fieldCodec(converted((value) => toTruth(text.read(value).toLowerCase()))),
  /** Only just "true" is true. */
  exactTruth: fieldCodec<boolean>({ ...converted(toTruth), structure: ['one of', ['true', 'false']] }),
  /** Texts with commas between them. */
  texts: fieldCodec(converted<readonly string[]>((value) => text.read(value).split(','))),
};
