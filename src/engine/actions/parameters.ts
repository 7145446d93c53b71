import { real, text, withFieldFactory } from '../../records/codecs';
import {
  createConvertingCodec,
  readBooleanOrTrueTextOrThrow,
  readIntegerTruncatingNumbersOrThrow,
  readMapOrJsonOrThrow,
} from '../nodes/convert';

/** Codecs for the parameters of actions. In documents, all these parameters are strings. */
export const parameter = {
  text,
  real,
  integer: withFieldFactory(createConvertingCodec(readIntegerTruncatingNumbersOrThrow)),
  /** An object, written as JSON. */
  map: withFieldFactory(createConvertingCodec(readMapOrJsonOrThrow)),
  /** A boolean or a text. The text "true" counts as true, regardless of case. */
  boolean: withFieldFactory(
    createConvertingCodec((value) => readBooleanOrTrueTextOrThrow(text.read(value).toLowerCase())),
  ),
  /** A boolean or a text. Only the text "true", in lower case, counts as true. */
  exactBoolean: withFieldFactory<boolean>({
    ...createConvertingCodec(readBooleanOrTrueTextOrThrow),
    structure: ['one of', ['true', 'false']],
  }),
  /** Several texts, separated by commas. */
  texts: withFieldFactory(createConvertingCodec<readonly string[]>((value) => text.read(value).split(','))),
};
