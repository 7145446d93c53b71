import { type ColorToken, camelCaseTokenToKebabCase } from './tokens';
import { tokenValues } from './tokenValues';
import { argb, argbToCssColor } from './values';

/**
 * Finds a colour token by any name that a document may use for it: "qx-color-neutral-10", "qxColorNeutral10", or an
 * older name such as "primary".
 */
export function findColorTokenByAnyName(currentOrOlderName: unknown): ColorToken | undefined {
  if (typeof currentOrOlderName !== 'string') return undefined;
  const token = camelCaseTokenToKebabCase(currentOrOlderName) ?? currentOrOlderName;
  if (Object.hasOwn(tokenValues.color, token)) return token as ColorToken;
  return Object.hasOwn(olderColorNames, currentOrOlderName) ? olderColorNames[currentOrOlderName] : undefined;
}

/** Converts a colour value in a document, such as "#047af1" or "80047af1" (alpha first), to CSS. */
export function parseArgbToCss(text: string): string | undefined {
  try {
    return argbToCssColor(argb.read(text));
  } catch {
    return undefined;
  }
}

/**
 * The colour names of older documents. Some are misleading: "black" is the colour of a label, and "secondary" is a
 * grey.
 */
const olderColorNames: Readonly<Record<string, ColorToken>> = {
  // Map white to a token, because a fixed white would stay white in the dark theme.
  FFFFFFFF: 'qx-color-neutral-0',
  '#FFFFFFFF': 'qx-color-neutral-0',
  primary: 'qx-color-brand-primary-basis',
  primaryContrast: 'qx-custom-label-oncolor-primary',
  secondary: 'qx-color-neutral-50',
  success: 'qx-color-semantic-success-text',
  warning: 'qx-color-semantic-warning-text',
  danger: 'qx-color-semantic-error-text',
  light: 'qx-color-neutral-0',
  dark: 'qx-color-neutral-100',
  line: 'qx-color-neutral-30',
  card: 'qx-custom-component-surface',
  background: 'qx-custom-component-surface',
  appBarAction: 'qx-color-neutral-20',
  fieldBorder: 'qx-color-neutral-40',
  fieldDisabledBorder: 'qx-color-neutral-30',
  fieldBackground: 'qx-color-neutral-20',
  fieldDisabledBackground: 'qx-color-neutral-30',
  blue_400: 'qx-color-alternative-confidence',
  blue_450: 'qx-color-semantic-info-basis',
  blue_500: 'qx-color-semantic-info-text',
  red_300: 'qx-color-brand-accent-exciting-background',
  red_400: 'qx-color-interface-datavis-mono-exciting-40',
  red_500: 'qx-color-semantic-error-basis',
  red_600: 'qx-color-semantic-error-text',
  orange_300: 'qx-color-brand-accent-warm-background',
  orange_400: 'qx-color-semantic-warning-basis',
  orange_500: 'qx-color-interface-datavis-mono-warm-70',
  orange_600: 'qx-color-brand-accent-warm-text',
  cyan_400: 'qx-color-brand-accent-cold-background',
  cyan_500: 'qx-color-interface-datavis-mono-cold-60',
  purple_400: 'qx-color-semantic-neutral-background',
  purple_500: 'qx-color-alternative-creativity',
  gray_200: 'qx-color-neutral-20',
  gray_300: 'qx-color-neutral-30',
  gray_350: 'qx-color-neutral-30',
  gray_400: 'qx-color-neutral-40',
  gray_500: 'qx-color-neutral-50',
  gray_600: 'qx-color-neutral-60',
  gray_700: 'qx-color-neutral-70',
  gray_800: 'qx-color-neutral-80',
  green_200: 'qx-color-interface-datavis-mono-grow-60',
  green_300: 'qx-color-interface-datavis-mono-grow-70',
  green_400: 'qx-color-interface-datavis-mono-grow-80',
  green_500: 'qx-color-semantic-success-text',
  green_600: 'qx-color-semantic-success-text',
  green_700: 'qx-color-semantic-success-text',
  green_800: 'qx-color-interface-datavis-mono-grow-100',
  yellow_500: 'qx-color-brand-primary-basis',
  white: 'qx-custom-white',
  black: 'qx-custom-label-oncolor-primary',
  transparent: 'qx-color-interface-surface-clear',
};
