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
  /** An object, or a text that contains an object as JSON. */
  map: withFieldFactory(createConvertingCodec(readMapOrJsonOrThrow)),
  /** A boolean, or a text: "true", "True" and "TRUE" count as true, every other text as false. */
  boolean: withFieldFactory(
    createConvertingCodec((value) => readBooleanOrTrueTextOrThrow(text.read(value).toLowerCase())),
  ),
  /** A boolean or a string. Only the lower-case string "true" is read as true; every other string is read as false. */
  exactBoolean: withFieldFactory<boolean>({
    ...createConvertingCodec(readBooleanOrTrueTextOrThrow),
    structure: ['one of', ['true', 'false']],
  }),
  /** A list of texts, written as one text with commas between them. */
  texts: withFieldFactory(createConvertingCodec<readonly string[]>((value) => text.read(value).split(','))),
};
