import {
  type Codec,
  type FieldCodec,
  isMap,
  mapOf,
  oneOf,
  type Report,
  readNestedAndReportOrThrow,
  real,
  text,
  withFieldFactory,
} from '../records/codecs';
import { wrongTypeError } from '../records/errors';
import { nested, type RecordOf, record } from '../records/record';
import { formatWithoutQuotes } from '../records/values';
import { themeMode } from './enumerations';
import { camelCaseTokenToKebabCase, tokenToCamelCase } from './tokens';
import { type TokenFamily, type TokenOf, tokenValues } from './tokenValues';
import { argb, nestedWithDefaults, Shadow } from './values';

export type ThemeMode = (typeof themeMode.names)[number];

type PalettesByMode = Readonly<Partial<Record<ThemeMode, Palette>>>;

/** The colours that a mode changes. All other colours come from the defaults, which are designed for light mode. */
export type Palette = Readonly<Partial<Record<TokenOf<'color'>, string>>>;

const palettes = mapOf(tokenMapCodec('color', argb));
const palettesByMode = withFieldFactory<PalettesByMode>({ ...palettes, read: readPalettes });

function readPalettes(document: unknown, report: Report): PalettesByMode {
  const palettesByName = palettes.read(document, report);
  for (const name of Object.keys(palettesByName)) themeMode.read(name);
  return palettesByName;
}

const fontWeight = oneOf(['w100', 'w200', 'w300', 'w400', 'w500', 'w600', 'w700', 'w800', 'w900']);

/**
 * The values of the design tokens in a theme. Tokens that the theme leaves out keep their values from `tokenValues`.
 */
export const PTokens = record('PTokens', {
  opacity: tokenMapCodec('opacity', real)({}),
  spacing: tokenMapCodec('space', real)({}),
  border: tokenMapCodec('border', real)({}),
  cornerRadius: tokenMapCodec('radius', real)({}),
  typography: nestedWithDefaults(
    record('TypographyTokens', {
      fontFamily: tokenMapCodec('fontFamily', text)({}),
      fontSize: tokenMapCodec('fontSize', real)({}),
      fontWeight: tokenMapCodec('fontWeight', fontWeight)({}),
      lineHeight: tokenMapCodec('lineHeight', real)({}),
    }),
  ),
  elevation: tokenMapCodec('elevation', nested(Shadow))({}),
  modes: palettesByMode({ light: {} }),
});
export type PTokens = RecordOf<typeof PTokens>;

/** Returns the wanted mode if the theme has it, and otherwise the theme's first mode. */
export function chooseMode({ modes }: PTokens, wantedMode: ThemeMode): ThemeMode {
  const [first = 'light'] = Object.keys(modes) as ThemeMode[];
  return modes[wantedMode] ? wantedMode : first;
}

/**
 * Creates a codec for the values of one family of tokens. Documents write the tokens' names in camel case, such as
 * "qxSpace4". Other keys are ignored.
 */
function tokenMapCodec<F extends TokenFamily, T>(
  family: F,
  item: Codec<T>,
): FieldCodec<Readonly<Partial<Record<TokenOf<F>, T>>>> {
  return withFieldFactory<Readonly<Partial<Record<TokenOf<F>, T>>>>({
    read(document, report) {
      if (!isMap(document)) throw wrongTypeError('an object', document);
      const entries = Object.entries(document).flatMap(([member, value]) => {
        const token = camelCaseTokenToKebabCase(member);
        if (value === null || !token || !Object.hasOwn(tokenValues[family], token)) return [];
        const read = readNestedAndReportOrThrow(item, value, member, report);
        return read === undefined ? [] : [[token, read]];
      });
      return Object.fromEntries(entries);
    },
    write: (read) =>
      Object.fromEntries(
        Object.entries(read).map(([token, value]) => [tokenToCamelCase(token), item.write(value as T)]),
      ),
    format: formatWithoutQuotes,
  });
}
