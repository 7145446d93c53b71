import { boolean, required, text } from '../records/codecs';
import { nested, type RecordOf, record } from '../records/record';
import { themeMode } from './enumerations';
import { ThemeStyles } from './themeStyles';
import { PTokens } from './tokenSet';
import { nestedWithDefaults } from './values';

/*
 * Themes and looks that documents bring. Import this file where such a document is at hand, not before: it knows the
 * looks of all components, which would be a tenth of what the first page loads.
 */

/** A theme that the backend sends. What it leaves out keeps the defaults, not the values of the app's own theme. */
export const ThemeDocument = record('TrelliqTheme', {
  name: required(text()),
  styles: nestedWithDefaults(ThemeStyles),
  tokens: nestedWithDefaults(PTokens),
  brightness: boolean(true),
  mode: themeMode('light'),
});
export type ThemeDocument = RecordOf<typeof ThemeDocument>;

/** Tokens or styles for a page or a part of it. */
export const ThemeDataOverride = record('ThemeDataOverride', {
  tokens: nested(PTokens)(),
  styles: nested(ThemeStyles)(),
});
export type ThemeDataOverride = RecordOf<typeof ThemeDataOverride>;
