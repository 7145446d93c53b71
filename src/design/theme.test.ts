/*
 * Checks how theme documents are read, written and rejected, how a mode is chosen, and what the
 * built-in theme returns. Most tests pass a small document through `read`, which supplies the
 * required name, and look at the resulting record or error. The last tests guard the link between
 * the style records and the built-in changes, which rests on matching strings that the compiler
 * doesn't check.
 */
import { expect, test } from 'vitest';
import type { Fields } from '../records/record';
import { deepEqual } from '../records/values';
import { SectionEmptyStatesStyle, SplashscreenStyle } from './styles/feedback';
import { FileUploaderStyle } from './styles/inputs';
import { MapsStyle } from './styles/maps';
import { LoadingSpinnerStyle, PageEmptyStatesStyle } from './styles/pages';
import { BrandStyle, NoImagePlaceHolderStyle } from './styles/pictures';
import { getBuiltInTheme, getStyleOfBuiltInTheme, isBuiltInTheme } from './theme';
import { ThemeDocument } from './themeDocument';
import { ThemeStyles } from './themeStyles';
import { chooseMode } from './tokenSet';

const read = (document: object) => ThemeDocument.read({ name: 'Test', ...document });

test('a theme needs only a name', () => {
  expect(read({})).toMatchObject({ brightness: true, mode: 'light', tokens: { modes: { light: {} } } });
  // Calls `ThemeDocument.read` directly, since the helper would add the missing name.
  expect(() => ThemeDocument.read({ styles: {} })).toThrow('Required keys are missing: name.');
});

// Style values name tokens in kebab case, so 'qxFontSize2' fails, although the keys under `tokens`
// are in camel case. For the mode 'Dark' the path ends at `tokens.modes`, because `readPalettes`
// checks the names only after the whole map is read.
test.each([
  [{ styles: { button: { smallFontSize: 'qxFontSize2' } } }, 'styles.button.smallFontSize', 'It is not one of'],
  [
    { styles: { segmentedControls: { transitionDuration: 0.5 } } },
    'styles.segmentedControls.transitionDuration',
    'an integer',
  ],
  [{ styles: { alerts: { infoIcon: {} } } }, 'styles.alerts.infoIcon', 'missing: iconName'],
  [{ styles: { icon: 'x' } }, 'styles.icon', 'an object'],
  [{ tokens: { spacing: { qxSpace4: '16px' } } }, 'tokens.spacing.qxSpace4', 'a number'],
  [{ tokens: { modes: { Dark: {} } } }, 'tokens.modes', 'It is not one of the supported values: light, dark'],
  [{ tokens: { modes: { dark: { qxColorNeutral0: 'white' } } } }, 'tokens.modes.dark.qxColorNeutral0', 'a colour'],
  [{ mode: 'Dark' }, 'mode', 'It is not one of the supported values: light, dark, highContrast'],
])('one mistake makes a theme invalid, and the error says where: %j', (document, path, message) => {
  expect(() => read(document)).toThrow(expect.objectContaining({ path, message: expect.stringContaining(message) }));
});

test('tokens are read by their camel-case names only, and an empty shadow gets default values', () => {
  const { tokens } = read({
    tokens: {
      spacing: { qxSpace4: 20, 'qx-space-8': 1, qxSpace3: 1, qxSpace6: null },
      elevation: { qxElevation2: {} },
    },
  });
  // Of the four keys only `qxSpace4` survives: one is in kebab case, one isn't a known token, and
  // one is null.
  expect(tokens.spacing).toEqual({ 'qx-space-4': 20 });
  // The values come from the defaults of `Shadow`, not from the token's own default. The colour
  // has its alpha first, so '#ff000000' is opaque black.
  expect(tokens.elevation).toEqual({
    'qx-elevation-2': expect.objectContaining({ blurRadius: 0, spreadRadius: 1, color: '#ff000000' }),
  });
});

// An empty palette still counts as a mode. Without the wanted mode the first key wins, and without
// any mode the result is 'light'.
test.each([
  [{ light: {}, dark: {} }, 'dark', 'dark'],
  [{ dark: {} }, 'light', 'dark'],
  [{}, 'dark', 'light'],
] as const)('a theme with the modes %j, for which %s is wanted, is shown in %s', (modes, wanted, shown) => {
  expect(chooseMode(read({ tokens: { modes } }).tokens, wanted)).toBe(shown);
});

test('a written theme can be read again, with the styles of all components', () => {
  // Taking the keys from `ThemeStyles.fields` includes newly added components automatically.
  const theme = read({ styles: Object.fromEntries(Object.keys(ThemeStyles.fields).map((key) => [key, {}])) });
  expect(deepEqual(ThemeDocument.read(JSON.parse(JSON.stringify(ThemeDocument.write(theme)))), theme)).toBe(true);
});

test('an unknown name stands for the built-in theme', () => {
  expect(getBuiltInTheme()).toMatchObject({ name: 'Pavo V1', mode: 'light', brightness: false });
  expect(getBuiltInTheme('other', 'dark')).toMatchObject({ name: 'Pavo V1', mode: 'dark' });
  // The lookup uses the key 'pavov1', not the theme's `name`.
  expect(['pavov1', 'Pavo V1', ''].map(isBuiltInTheme)).toEqual([true, false, false]);
});

test.each([
  FileUploaderStyle,
  SectionEmptyStatesStyle,
  PageEmptyStatesStyle,
  LoadingSpinnerStyle,
  MapsStyle,
  BrandStyle,
  NoImagePlaceHolderStyle,
  SplashscreenStyle,
])('the built-in theme has the pictures for $name', (type) => {
  // Searches all values because the package field has different names, such as `package` and
  // `packageName`.
  expect(Object.values(getStyleOfBuiltInTheme<Fields>(type))).toContain('trelliq_zuvo');
});
