import { real, text, withFieldFactory } from '../../records/codecs';
import {
  createConvertingCodec,
  readBooleanOrTrueTextOrThrow,
  readMapOrParseJsonOrThrow,
  truncateToIntegerOrThrow,
} from '../nodes/convert';

/** Codecs for the parameters of actions. In documents, all these parameters are strings. */
export const parameter = {
  text,
  real,
  integer: withFieldFactory(createConvertingCodec(truncateToIntegerOrThrow)),
  /** An object, written as JSON. */
  map: withFieldFactory(createConvertingCodec(readMapOrParseJsonOrThrow)),
  /** True for "true" in any letter case. */
  boolean: withFieldFactory(
    createConvertingCodec((value) => readBooleanOrTrueTextOrThrow(text.read(value).toLowerCase())),
  ),
  /** True for exactly "true". */
  exactBoolean: withFieldFactory<boolean>({
    ...createConvertingCodec(readBooleanOrTrueTextOrThrow),
    structure: ['one of', ['true', 'false']],
  }),
  /** Several texts, separated by commas. */
  texts: withFieldFactory(createConvertingCodec<readonly string[]>((value) => text.read(value).split(','))),
};
