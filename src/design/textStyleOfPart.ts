import type { TokenOf } from './tokenValues';

/** How words are written. */
interface TextStyle {
  readonly color?: TokenOf<'color'>;
  readonly fontFamily?: TokenOf<'fontFamily'>;
  readonly fontSize?: TokenOf<'fontSize'>;
  readonly fontWeight?: TokenOf<'fontWeight'>;
  readonly lineHeight?: TokenOf<'lineHeight'>;
}

type StyleWithText<Part extends string> = {
  readonly [K in keyof TextStyle as `${Part}${Capitalize<K>}`]: TextStyle[K];
};

/**
 * What a style says of the words in one part of a component: `<Text {...lettering(style, 'title')}>` has the style's
 * `titleColor`, `titleFontFamily`, `titleFontSize` and so on. What stands after it counts more.
 */
export function textStyleOfPart<Part extends string>(style: StyleWithText<Part>, part: Part): TextStyle {
  return {
    color: style[`${part}Color`],
    fontFamily: style[`${part}FontFamily`],
    fontSize: style[`${part}FontSize`],
    fontWeight: style[`${part}FontWeight`],
    lineHeight: style[`${part}LineHeight`],
  } as TextStyle;
}
