import type { TokenOf } from './tokenValues';

/** How words are written. */
interface Lettering {
  readonly color?: TokenOf<'color'>;
  readonly fontFamily?: TokenOf<'fontFamily'>;
  readonly fontSize?: TokenOf<'fontSize'>;
  readonly fontWeight?: TokenOf<'fontWeight'>;
  readonly lineHeight?: TokenOf<'lineHeight'>;
}

type Lettered<Part extends string> = { readonly [K in keyof Lettering as `${Part}${Capitalize<K>}`]: Lettering[K] };

/**
 * What a style says of the words in one part of a component: `<Text {...lettering(style, 'title')}>` has the style's
 * `titleColor`, `titleFontFamily`, `titleFontSize` and so on. What stands after it counts more.
 */
export function lettering<Part extends string>(style: Lettered<Part>, part: Part): Lettering {
  return {
    color: style[`${part}Color`],
    fontFamily: style[`${part}FontFamily`],
    fontSize: style[`${part}FontSize`],
    fontWeight: style[`${part}FontWeight`],
    lineHeight: style[`${part}LineHeight`],
  } as Lettering;
}
