import { fieldCodec, real, text } from '../../records/codecs';
import { createConvertingCodec, toBoolean, toInteger, toMap } from '../nodes/convert';

/** The kinds of what actions are given. Documents write all of it as texts. */
export const parameter = {
  text,
  real,
  integer: fieldCodec(createConvertingCodec(toInteger)),
  /** A JSON string. */
  map: fieldCodec(createConvertingCodec(toMap)),
  /** "true" in any letter case. */
  boolean: fieldCodec(createConvertingCodec((value) => toBoolean(text.read(value).toLowerCase()))),
  /** Only just "true" is true. */
  exactBoolean: fieldCodec<boolean>({ ...createConvertingCodec(toBoolean), structure: ['one of', ['true', 'false']] }),
  /** Texts with commas between them. */
  texts: fieldCodec(createConvertingCodec<readonly string[]>((value) => text.read(value).split(','))),
};
