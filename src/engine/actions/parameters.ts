import { fieldCodec, real, text } from '../../records/codecs';
import { createConvertingCodec, toBoolean, toMapOrThrow, truncateToInteger } from '../nodes/convert';

/** Codecs for the parameters of actions. Documents write all parameters as texts. */
export const parameter = {
  text,
  real,
  integer: fieldCodec(createConvertingCodec(truncateToInteger)),
  /** An object, written as JSON. */
  map: fieldCodec(createConvertingCodec(toMapOrThrow)),
  /** True for "true" in any letter case. */
  boolean: fieldCodec(createConvertingCodec((value) => toBoolean(text.read(value).toLowerCase()))),
  /** True for exactly "true". */
  exactBoolean: fieldCodec<boolean>({ ...createConvertingCodec(toBoolean), structure: ['one of', ['true', 'false']] }),
  /** Several texts, separated by commas. */
  texts: fieldCodec(createConvertingCodec<readonly string[]>((value) => text.read(value).split(','))),
};
