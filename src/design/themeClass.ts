import { addStyleSheet } from './cssClass';
import { pixelsToRem } from './fontScale';
import type { PTokens, ThemeMode } from './tokenSet';
import { type TokenFamily, tokenValues } from './tokenValues';
import { argbToCssColor, shadowToCss } from './values';

/**
 * Returns a CSS class that defines all design tokens as CSS variables, such as `--qx-space-4: 16px`. Colours that the
 * mode doesn't define get their default values, which are made for the light mode.
 */
export function themeClass(tokens: PTokens, mode: ThemeMode): string {
  const declarations = themeDeclarations(tokens, mode);
  let name = classNames.get(declarations);
  if (name === undefined) {
    name = `theme-${classNames.size}`;
    classNames.set(declarations, name);
    sheet ??= addStyleSheet();
    sheet.insertRule(`.${name} {${declarations}}`);
  }
  return name;
}

const classNames = new Map<string, string>();
let sheet: CSSStyleSheet | undefined;

/** Returns a CSS declaration for each token. Tokens that the theme doesn't set get their default value. */
function themeDeclarations(tokens: PTokens, mode: ThemeMode): string {
  /** The values that the theme sets. `typography` contains the four token families of the fonts. */
  const valuesOfTheme: Record<TokenFamily, Readonly<Record<string, unknown>>> = {
    ...tokens.typography,
    opacity: tokens.opacity,
    space: tokens.spacing,
    border: tokens.border,
    radius: tokens.cornerRadius,
    elevation: tokens.elevation,
    color: tokens.modes[mode] ?? {},
  };
  // The default colour of everything without a colour of its own, such as an icon.
  let css = `color:var(--qx-color-interface-label-primary);color-scheme:${mode === 'dark' ? 'dark' : 'light'};`;
  for (const family of Object.keys(tokenValues) as TokenFamily[]) {
    const format = cssFormatters[family] as (value: unknown) => string;
    for (const [token, defaultValue] of Object.entries(tokenValues[family])) {
      css += `--${token}:${format(valuesOfTheme[family][token] ?? defaultValue)};`;
    }
  }
  return css;
}

const cssFormatters = {
  opacity: String,
  space: toCssPixels,
  border: toCssPixels,
  radius: toCssPixels,
  // A theme can name any font. `JSON.stringify` quotes the font name, so that a name with special characters can't
  // inject other CSS.
  fontFamily: (name: string) => `${JSON.stringify(name)}, ${JSON.stringify(`${name} Fallback`)}, system-ui, sans-serif`,
  fontSize: pixelsToRem,
  fontWeight: (weight: string) => weight.slice(1),
  lineHeight: pixelsToRem,
  elevation: shadowToCss,
  color: argbToCssColor,
};

function toCssPixels(length: number): string {
  return `${length}px`;
}
