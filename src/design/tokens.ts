import { type EnumerationCodec, oneOf, withFieldFactory } from '../records/codecs';
import { type TokenFamily, type TokenOf, tokenValues } from './tokenValues';

/**
 * Codecs for the names of design tokens, one for each of the ten families. For example, `space('qx-space-4')` creates a
 * record field with this default value, and `space.names` lists all names of the family. Unknown names are refused.
 */
export const color = tokenCodec('color', 'PColorPalettes');
export const space = tokenCodec('space', 'PSpacingEnum');
export const radius = tokenCodec('radius', 'PCornerRadiusEnum');
export const border = tokenCodec('border', 'PBorders');
export const elevation = tokenCodec('elevation', 'PElevations');
export const opacity = tokenCodec('opacity', 'POpacities');
export const fontFamily = tokenCodec('fontFamily', 'PFontFamilies');
export const fontSize = tokenCodec('fontSize', 'PFontSizes');
export const fontWeight = tokenCodec('fontWeight', 'PFontWeights');
export const lineHeight = tokenCodec('lineHeight', 'PLineHeights');

export type Token = { [F in TokenFamily]: TokenOf<F> }[TokenFamily];
export type ColorToken = TokenOf<'color'>;
export type SpaceToken = TokenOf<'space'>;
export type BorderToken = TokenOf<'border'>;
export type ElevationToken = TokenOf<'elevation'>;
export type FontSizeToken = TokenOf<'fontSize'>;

/** Converts a token name to camel case: "qx-space-4" becomes "qxSpace4". Themes use the camel-case names as keys. */
export function tokenToCamelCase(token: string): string {
  return token.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
}

/** Converts "qxSpace4" to "qx-space-4". Returns undefined for a name with a hyphen. */
export function camelCaseTokenToKebabCase(name: string): string | undefined {
  if (name.includes('-')) return undefined;
  return name.replace(/[A-Z]|(?<=[a-z])\d+/g, (part) => `-${part.toLowerCase()}`);
}

/** Returns the CSS variable with the token's value in the current theme. */
export function cssVar(token: Token): string {
  return `var(--${token})`;
}

/** Returns the token for the font size that is nearest to a number of pixels. */
export function findNearestFontSize(pixels: number): FontSizeToken {
  const sizes = tokenValues.fontSize;
  const distance = (token: FontSizeToken) => Math.abs(sizes[token] - pixels);
  return fontSize.names.reduce((best, token) => (distance(token) < distance(best) ? token : best));
}

/** Converts a distance in pixels, from an older document, to a token. Returns undefined if no token is near enough. */
export function findSpaceTokenNearPixels(pixels: number): SpaceToken | undefined {
  return spaceTokenRanges.find(([from, to]) => from <= pixels && pixels <= to)?.[2];
}

const spaceTokenRanges: readonly (readonly [from: number, to: number, token: SpaceToken])[] = [
  [0, 0, 'qx-space-0'],
  [1, 1, 'qx-space-025'],
  [2, 3, 'qx-space-05'],
  [4, 6, 'qx-space-1'],
  [7, 12, 'qx-space-2'],
  [13, 20, 'qx-space-4'],
  [21, 28, 'qx-space-6'],
  [29, 36, 'qx-space-8'],
  [37, 44, 'qx-space-10'],
  [45, 52, 'qx-space-12'],
  [53, 60, 'qx-space-14'],
  [61, 71, 'qx-space-16'],
  [72, 83, 'qx-space-20'],
  [89, 99, 'qx-space-24'],
  [105, 999, 'qx-space-28'],
];

function tokenCodec<F extends TokenFamily>(name: F, type: string): EnumerationCodec<TokenOf<F>> {
  const names = Object.keys(tokenValues[name]) as TokenOf<F>[];
  const { has, ...kind } = oneOf(names);
  return Object.assign(withFieldFactory({ ...kind, format: (token) => `${type}.${tokenToCamelCase(token)}` }), {
    names,
    has,
  });
}
