import { boolean, required, text } from '../records/codecs';
import { nested, type RecordOf, record } from '../records/record';
import { themeMode } from './enumerations';
import { ThemeStyles } from './themeStyles';
import { PTokens } from './tokenSet';
import { nestedWithDefaults } from './values';

/*
 * Themes and styles in documents. Import this file only when a document contains a theme or a style: the file contains
 * the styles of all components, which would be a tenth of the code for the first page.
 */

/**
 * A theme that the backend sends. Missing properties get the defaults of their records, and not the values of the
 * built-in theme.
 */
export const ThemeDocument = record('TrelliqTheme', {
  name: required(text()),
  styles: nestedWithDefaults(ThemeStyles),
  tokens: nestedWithDefaults(PTokens),
  brightness: boolean(true),
  mode: themeMode('light'),
});
export type ThemeDocument = RecordOf<typeof ThemeDocument>;

/** Tokens or styles with which a document overrides the theme, for a page or a part of it. */
export const ThemeDataOverride = record('ThemeDataOverride', {
  tokens: nested(PTokens)(),
  styles: nested(ThemeStyles)(),
});
export type ThemeDataOverride = RecordOf<typeof ThemeDataOverride>;
