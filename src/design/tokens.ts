import { type Enumeration, fieldCodec, oneOf } from '../records/codecs';
import { type Family, type TokenOf, tokenValues } from './tokenValues';

/**
 * A design token is its name in styles and pages: "qx-space-4". Theme scopes hold its value.
 * The ten families are field kinds: `space('qx-space-4')` in a record's table, `space.names` for all of them.
 * They refuse unknown names, as themes want it.
 */
export const color = family('color', 'PColorPalettes');
export const space = family('space', 'PSpacingEnum');
export const radius = family('radius', 'PCornerRadiusEnum');
export const border = family('border', 'PBorders');
export const elevation = family('elevation', 'PElevations');
export const opacity = family('opacity', 'POpacities');
export const fontFamily = family('fontFamily', 'PFontFamilies');
export const fontSize = family('fontSize', 'PFontSizes');
export const fontWeight = family('fontWeight', 'PFontWeights');
export const lineHeight = family('lineHeight', 'PLineHeights');

export type Token = { [F in Family]: TokenOf<F> }[Family];
export type ColorToken = TokenOf<'color'>;
export type SpaceToken = TokenOf<'space'>;
export type BorderToken = TokenOf<'border'>;
export type ElevationToken = TokenOf<'elevation'>;
export type FontSizeToken = TokenOf<'fontSize'>;

/** "qxSpace4", the name under which token sets and palettes store the value of "qx-space-4". */
export function memberName(token: string): string {
  return token.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
}

/** The opposite of `memberName`; nothing for a text that is no member name. */
export function tokenName(member: string): string | undefined {
  if (member.includes('-')) return undefined;
  return member.replace(/[A-Z]|(?<=[a-z])\d+/g, (part) => `-${part.toLowerCase()}`);
}

/** A token's value in the style sheets and `style` attributes below a theme scope. */
export function tokenVar(token: Token): string {
  return `var(--${token})`;
}

/** The token whose size is nearest to a number of pixels. */
export function nearestFontSize(pixels: number): FontSizeToken {
  const sizes = tokenValues.fontSize;
  const distance = (token: FontSizeToken) => Math.abs(sizes[token] - pixels);
  return fontSize.names.reduce((best, token) => (distance(token) < distance(best) ? token : best));
}

/** The space that stands for a number of pixels in older documents. Some numbers have none. */
export function spaceFor(pixels: number): SpaceToken | undefined {
  return pixelRanges.find(([from, to]) => from <= pixels && pixels <= to)?.[2];
}

const pixelRanges: readonly (readonly [from: number, to: number, token: SpaceToken])[] = [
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

function family<F extends Family>(name: F, type: string): Enumeration<TokenOf<F>> {
  const names = Object.keys(tokenValues[name]) as TokenOf<F>[];
  const { has, ...kind } = oneOf(names);
  return Object.assign(fieldCodec({ ...kind, format: (token) => `${type}.${memberName(token)}` }), { names, has });
}
