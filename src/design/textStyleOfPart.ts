import type { TokenOf } from './tokenValues';

/** The colour and font of a text. */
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
 * Returns the colour and font of the text in one part of a component: `<Text {...textStyleOfPart(style, 'title')}>`
 * uses the style's `titleColor`, `titleFontFamily`, `titleFontSize` and so on.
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
