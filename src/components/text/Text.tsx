import { type ReactNode, use } from 'react';
import { cssClass } from '../../design/cssClass';
import { textAlign, textDirection, textOverflow } from '../../design/enumerations';
import { maxLengthPx, toTextScaledLength } from '../../design/fontScale';
import {
  type ColorToken,
  color,
  cssVar,
  type FontSizeToken,
  fontFamily,
  fontSize,
  fontWeight,
  lineHeight,
} from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { OlderForm } from '../../engine/nodes/readWithOlderForm';
import type { Props, Resolved } from '../../engine/nodes/resolveProperties';
import { required } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { HeightLimit } from './heightLimit';
import { shrinkTextToFit } from './shrinkTextToFit';
import css from './Text.module.css';

/** Exact values that replace the design tokens of a text. */
const TextStyleOverrides = record('TextStyleOverrides', {
  /** In pixels. */
  fontSize: bound.real(),
  /** In pixels. */
  minFontSize: bound.real(),
  /** In pixels. */
  maxFontSize: bound.real(),
  /** From "w100" to "w900". Any other text counts as "w900". */
  fontWeight: bound.text(),
  /** In pixels. */
  lineHeight: bound.real(),
  /** The name of any font that the phone or the app has. */
  fontFamily: bound.text(),
});

const TextDefinition = record('TextDefinition', {
  ...header,
  text: required(bound.text()),
  /** Default: left, or right if the text runs from right to left. */
  align: bound.oneOf(textAlign)(),
  italic: bound.boolean(false),
  /**
   * The maximum number of lines. A text that is too long shrinks down to its `minFontSize`, and is then cut off. If
   * shoppers use a larger text size on their phone, the text can have more lines.
   */
  maxLines: bound.integer(),
  /** If false, the text has only one line. Default: true. */
  softWrap: bound.boolean(),
  /** The largest font size. If `fontSize` is larger, the text has this size. */
  maxFontSize: bound.oneOf(fontSize)(),
  /** The smallest font size to which a text that is too long can shrink. */
  minFontSize: bound.oneOf(fontSize)('qx-font-size-1'),
  /**
   * Multiplies the font size: 1.5 is 50% larger. The letter size that the shopper has set on the phone is applied as
   * well.
   */
  textScaleFactor: bound.real(),
  /** If true, a word that is too long for a line is split. If false, the text shrinks until the word fits. */
  wrapWords: bound.boolean(true),
  /** The steps in which a text shrinks, in pixels. */
  stepGranularity: bound.real(1),
  /** The text that screen readers read out. Default: the visible text. */
  semanticLabel: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-color-interface-label-primary'),
  fontFamily: bound.oneOf(fontFamily)('qx-font-family-paragraph'),
  /** Default: semibold for the font family of headings, normal for all others. */
  fontWeight: bound.oneOf(fontWeight)(),
  lineHeight: bound.oneOf(lineHeight)(),
  /** How to cut off a text that is too long. */
  textOverflow: bound.oneOf(textOverflow)('fade'),
  /** Default: the direction of the language. */
  textDirection: bound.oneOf(textDirection)(),
  /** Any of "underline", "overline" and "lineThrough". Other values are ignored. */
  decorations: bound.texts([]),
  styleOverrides: nested(TextStyleOverrides)(),
});

/** All properties of a text except for its content. */
type TextAppearance = Omit<Props<typeof TextDefinition, CodeProps>, 'text' | 'testId'>;

interface CodeProps {
  /** "inherit" means the colour of the surrounding element. */
  readonly color?: ColorToken | 'inherit' | undefined;
  /**
   * With "wrap", a text that is too long first shrinks. If the text still doesn't fit, it gets more lines. The labels
   * of buttons use this.
   */
  readonly textOverflow?: Props<typeof TextDefinition>['textOverflow'] | 'wrap';
  /** Whether screen readers treat the text as a heading. Default: true for the font family of headings. */
  readonly isHeading?: boolean | undefined;
}

interface TextProps extends TextAppearance {
  readonly children?: string | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

export function Text({ children, className, testId, ...properties }: TextProps): ReactNode {
  return renderTextOrEmptyElement(children, properties, testId, className);
}

/** Draws a text as one element, without a React component of its own. This keeps pages with thousands of texts fast. */
export function renderTextOrEmptyElement(
  text: string | undefined,
  properties: TextAppearance,
  testId?: string,
  className = '',
): ReactNode {
  const { align, fontFamily, semanticLabel, textDirection, decorations } = properties;
  const { isHeading = fontFamily === 'qx-font-family-heading' } = properties;
  const shrinking = createShrinkingProps(properties, use(HeightLimit) === 'all');
  const words = findMaxLines(properties) === 1 ? text?.replace(/\s*\n\s*/g, ' ') : text;
  return (
    <span
      className={`${css.text} ${align === 'end' ? css.end : ''} ${textClass(properties)} ${shrinking?.className ?? ''} ${className}`}
      dir={textDirection ?? (shrinking && 'auto')}
      data-testid={testId}
      ref={shrinking?.ref}
      {...(text && isHeading && heading)}
      {...(decorations?.includes('lineThrough') && deletion)}
    >
      {semanticLabel === undefined ? (
        words
      ) : (
        <>
          <span aria-hidden="true">{words}</span>
          <span className={css.spoken}>{semanticLabel}</span>
        </>
      )}
    </span>
  );
}

export const text = defineTextComponent();

export function defineTextComponent(alsoAcceptedFormat?: OlderForm) {
  const draw = (properties: Resolved<RecordOf<typeof TextDefinition>>, { root }: Self) =>
    renderTextOrEmptyElement(properties.text, properties, root['data-testid']);
  return component(TextDefinition, draw, { older: alsoAcceptedFormat });
}

/** Marks a text as a heading, so that screen readers can jump to it. */
const heading = { role: 'heading', 'aria-level': 2 };

/** Marks a crossed-out text for screen readers, such as the old price next to a new one. */
const deletion = { role: 'deletion' };

function textClass(properties: TextAppearance): string {
  const { align, italic, decorations } = properties;
  return cssClass({
    color: cssColor(properties),
    fontFamily: cssFontFamily(properties),
    fontSize: cssFontSize(properties),
    fontWeight: cssFontWeight(properties),
    lineHeight: cssLineHeight(properties),
    // In CSS, "start" and "end" follow the direction of the text, but in documents they follow the direction of the
    // page. So these two values are not set here, but by the classes in Text.module.css.
    textAlign: align === 'start' || align === 'end' ? undefined : align,
    fontStyle: italic ? 'italic' : undefined,
    textDecorationLine: decorations?.flatMap((name) => decorationLines.get(name) ?? []).join(' ') || undefined,
  });
}

function cssFontFamily({ fontFamily = 'qx-font-family-paragraph', styleOverrides }: TextAppearance): string {
  const customFamily = styleOverrides?.fontFamily;
  return customFamily ? `${JSON.stringify(customFamily)}, system-ui, sans-serif` : fontFamily;
}

function cssFontWeight({ fontFamily, fontWeight, styleOverrides }: TextAppearance): string | number {
  const customWeight = styleOverrides?.fontWeight;
  if (customWeight) return parseFontWeight(customWeight);
  return fontWeight ?? (fontFamily === 'qx-font-family-heading' ? 'qx-font-weight-semibold' : 'qx-font-weight-normal');
}

function cssColor({ color = 'qx-color-interface-label-primary' }: TextAppearance) {
  if (color === 'inherit' || !defaultTextColors.includes(color)) return color;
  return `var(--text-color, ${cssVar(color)})`;
}

/**
 * The default text colours of current and older documents. A component around a text can change the text's colour with
 * `--text-color`, but only if the text has one of these default colours.
 */
const defaultTextColors: readonly ColorToken[] = ['qx-color-interface-label-primary', 'qx-color-neutral-100'];

const decorationLines = new Map([
  ['underline', 'underline'],
  ['overline', 'overline'],
  ['lineThrough', 'line-through'],
]);

function cssFontSize(properties: TextAppearance): string | undefined {
  const { fontSize = 'qx-font-size-3', minFontSize = 'qx-font-size-1', styleOverrides = {} } = properties;
  const size = toCssLength(styleOverrides.fontSize ?? fontSize);
  const min = toCssLength(styleOverrides.minFontSize ?? minFontSize);
  const maxFontSize = styleOverrides.maxFontSize ?? properties.maxFontSize;
  const sizeUpToMax = maxFontSize === undefined ? size : `min(${toCssLength(maxFontSize)}, ${size})`;
  return multiplyByScaleFactor(`max(${min}, ${sizeUpToMax})`, properties);
}

/** Returns the CSS for a token, or for a number of pixels, which is multiplied by the shopper's text size setting. */
function toCssLength(size: FontSizeToken | number): string {
  return typeof size === 'number' ? toTextScaledLength(positiveOrOne(size)) : cssVar(size);
}

function cssLineHeight(properties: TextAppearance): string | undefined {
  const { lineHeight, styleOverrides } = properties;
  const customLineHeight = styleOverrides?.lineHeight;
  if (customLineHeight) return multiplyByScaleFactor(toTextScaledLength(positiveOrOne(customLineHeight)), properties);
  return lineHeight && multiplyByScaleFactor(cssVar(lineHeight), properties);
}

function multiplyByScaleFactor(length: string, { textScaleFactor }: TextAppearance): string {
  if (textScaleFactor === undefined) return length;
  return `min(${maxLengthPx}px, ${length} * ${positiveOrOne(textScaleFactor)})`;
}

/** Sizes, steps and factors of 0 and below count as 1. */
function positiveOrOne(number: number): number {
  return number > 0 ? number : 1;
}

function parseFontWeight(name: string): number {
  return /^w[1-8]00$/.test(name) ? Number(name.slice(1)) : 900;
}

/**
 * Returns the class and the `ref` that shrink a text until it fits. Returns undefined for a text that always fits,
 * because it can have any number of lines and split long words. Such a text is never measured, which keeps pages fast.
 */
function createShrinkingProps(properties: TextAppearance, isHeightLimited: boolean) {
  const { wrapWords = true, textOverflow = 'fade' } = properties;
  const maxLines = findMaxLines(properties);
  const canHaveAnyHeight = maxLines === Number.POSITIVE_INFINITY && !isHeightLimited;
  if (canHaveAnyHeight && wrapWords) return undefined;
  // Labels that must be readable as a whole, such as those of buttons, have the overflow "wrap".
  const canAddLines = textOverflow === 'wrap';
  const limits = { maxLines, isHeightLimited, canAddLines, ...readFontSizeSteps(properties) };
  return {
    className: `${maxLinesClass(maxLines)} ${css[textOverflow] ?? ''} ${wrapWords ? '' : css.wholeWords}`,
    ref: (element: HTMLElement | null) => (element ? shrinkTextToFit(element, limits) : undefined),
  };
}

function maxLinesClass(maxLines: number): string {
  if (maxLines === 1) return css.line ?? '';
  return `${css.lines} ${Number.isFinite(maxLines) ? cssClass({ '--lines': String(maxLines) }) : ''}`;
}

function findMaxLines({ maxLines = 0, softWrap = true }: TextAppearance): number {
  if (!softWrap) return 1;
  return maxLines > 0 ? maxLines : Number.POSITIVE_INFINITY;
}

/** Returns the font sizes that a text can have when it shrinks. */
function readFontSizeSteps(properties: TextAppearance) {
  const { minFontSize = 'qx-font-size-1', stepGranularity = 1, textScaleFactor = 1, styleOverrides } = properties;
  const customMinFontSize = styleOverrides?.minFontSize;
  return {
    minFontSize: customMinFontSize === undefined ? minFontSize : positiveOrOne(customMinFontSize),
    step: positiveOrOne(stepGranularity),
    scale: positiveOrOne(textScaleFactor),
  };
}
