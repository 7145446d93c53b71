import { localFontScale, phoneFontScale, toTextScaledLength } from '../../design/fontScale';
import { readCssTokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';
import { isRightToLeft } from '../../platform/isRightToLeft';

export interface TextLimits {
  /** The maximum number of lines when the phone's text size is set to normal. Infinity if there is no maximum. */
  readonly maxLines: number;
  /** Whether a text that is too long gets more lines instead of being cut off. */
  readonly canAddLines: boolean;
  /** Whether the height of the text is limited by an element around it. */
  readonly isHeightLimited: boolean;
  /** The smallest font size: a token, or a number of pixels. If the text is still too long, it is cut off. */
  readonly minFontSize: FontSizeToken | number;
  /** The font size is a multiple of this number of pixels. */
  readonly step: number;
  /** Multiplies all font sizes. */
  readonly scale: number;
}

export interface FittedText {
  readonly element: HTMLElement;
  readonly limits: TextLimits;
  /**
   * The maximum number of lines, adjusted to the text size that is set on the phone. With a larger text size, this
   * number is higher than `limits.maxLines`.
   */
  maxLines: number;
  /** The available height in pixels. Undefined if it isn't limited. */
  height?: number | undefined;
  /**
   * The height of a line in pixels. It is only measured if the text has a limited `height`, or if its font size was
   * reduced.
   */
  lineHeight: number;
  /**
   * The ancestor whose width limits the text. Only set if the element became narrower when its text shrank. Such an
   * element doesn't grow by itself when the ancestor gets wider.
   */
  limitingAncestor?: HTMLElement | undefined;
}

/**
 * Gives each text the largest font size at which it fits. A text that is too long even in its smallest size gets more
 * lines, or is cut off. Each step changes the elements, so `isTooLong` measures them again before the next step.
 */
export function shrinkThenWrapOrCutTexts(texts: readonly FittedText[]): void {
  for (const text of texts) restoreNormalFontSizeAndLines(text);
  addLinesForLargeLetters(texts.filter(({ limits }) => limits.maxLines > 1));
  limitLinesToHeight(texts.filter(({ limits }) => limits.isHeightLimited));

  const tooLongTexts = texts.filter(isTooLong);
  // Measure the widths before the texts shrink. They are compared with the final widths at the end of this function.
  const normalWidths = tooLongTexts.map(measureWidths);
  applyLargestFittingSizes(tooLongTexts.map((text) => new FontSizeSearch(text)));

  const tooLongInSmallestSize = tooLongTexts.filter(isTooLong);
  wrapSingleLines(tooLongInSmallestSize.filter(({ limits }) => limits.maxLines === 1));

  const tooLongAfterWrapping = tooLongInSmallestSize.filter(isTooLong);
  markCutTexts(tooLongAfterWrapping);

  // Tells the caller which elements to observe, so that the texts can grow again when there is more space.
  for (const widths of normalWidths) widths.text.limitingAncestor = findLimitingAncestor(widths);
}

/**
 * Gives the text its normal size again, by resetting everything that the last fitting has changed: the measured values
 * in `text`, the font size and number of lines in the element's `style`, and the marks in its `dataset`.
 */
export function restoreNormalFontSizeAndLines(text: FittedText): void {
  const { element, limits } = text;
  text.height = undefined;
  text.maxLines = limits.maxLines;
  text.limitingAncestor = undefined;
  // Most texts fit without changes, so they have no inline style. Skip these texts, so that the browser doesn't
  // calculate their styles again.
  if (!element.style.length) return;
  element.removeAttribute('style');
  delete element.dataset.cut;
  delete element.dataset.longer;
}

/**
 * Calls `measure` for all items, and then `change` with the results. If each item were changed right after it is
 * measured, the browser would have to calculate the layout again for every item.
 */
function measureAllThenChange<T, M>(
  items: readonly T[],
  measure: (item: T) => M,
  change: (item: T, measurement: M) => void,
): void {
  const measurements = items.map(measure);
  items.forEach((item, index) => {
    change(item, measurements[index] as M);
  });
}

/** Gives texts more lines if the shopper has increased the text size. */
function addLinesForLargeLetters(texts: readonly FittedText[]): void {
  measureAllThenChange(texts, scaleMaxLines, (text, maxLines) => {
    text.maxLines = maxLines;
    applyVisibleLines(text);
  });
}

/**
 * Returns the maximum number of lines at the text size that the shopper has set on the phone. A larger text needs more
 * lines. One more line is added, because lines break between words and are rarely full.
 */
function scaleMaxLines({ element, limits: { maxLines } }: FittedText): number {
  const scale = phoneFontScale() * localFontScale(element);
  return scale > 1 ? Math.floor(maxLines * scale) + 1 : maxLines;
}

/**
 * Lets each text show only as many lines as fit into the available height. While this height is measured,
 * `data-measured` makes the texts as high as the elements around them allow.
 */
function limitLinesToHeight(texts: readonly FittedText[]): void {
  for (const { element } of texts) element.dataset.measured = '';
  for (const text of texts) {
    const style = getComputedStyle(text.element);
    const padding = Number.parseFloat(style.paddingTop) + Number.parseFloat(style.paddingBottom);
    // `--fill-height` is "auto" in boxes that grow with their content.
    const isUnlimited = style.getPropertyValue('--fill-height') === 'auto';
    text.height = isUnlimited ? undefined : text.element.clientHeight - padding;
    text.lineHeight = Number.parseFloat(style.lineHeight);
  }
  for (const { element } of texts) delete element.dataset.measured;
  for (const text of texts) applyVisibleLines(text);
}

/** Returns how many lines the text can show: `maxLines`, or fewer if the available height has no room for them. */
function countVisibleLines({ maxLines, height, lineHeight }: FittedText): number {
  // Browsers round heights to whole pixels, so half a pixel may be missing.
  return height === undefined ? maxLines : Math.min(maxLines, Math.floor((height + 0.5) / lineHeight));
}

/**
 * Sets the CSS variable `--lines` to the number of lines to show. This isn't needed for a text with its normal line
 * limit, because its CSS class already sets that limit.
 */
function applyVisibleLines(text: FittedText): void {
  const isNormal = text.height === undefined && text.maxLines === text.limits.maxLines;
  const lines = countVisibleLines(text);
  if (!isNormal && Number.isFinite(lines)) text.element.style.setProperty('--lines', String(Math.max(1, lines)));
}

function isTooLong(text: FittedText): boolean {
  const { element } = text;
  const lines = countVisibleLines(text);
  if (lines < 1 || element.scrollWidth > element.clientWidth) return true;
  if (lines === Number.POSITIVE_INFINITY) return false;
  // Letters can reach a little below their line, so half a line more still counts as fitting.
  const toleratedShare = 0.5 / lines;
  return element.scrollHeight > element.clientHeight * (1 + toleratedShare);
}

/**
 * Finds the font sizes of all texts at the same time. In each round, the next size of each text is written before any
 * text is measured, so that the browser calculates the layout only once in a round.
 */
function applyLargestFittingSizes(searches: readonly FontSizeSearch[]): void {
  let unfinished = searches.filter(({ hasSizesToTry }) => hasSizesToTry);
  while (unfinished.length > 0) {
    for (const search of unfinished) search.applyNextSize();
    for (const search of unfinished) search.narrowSearchByFit();
    unfinished = unfinished.filter(({ hasSizesToTry }) => hasSizesToTry);
  }
  for (const search of searches) search.setFoundSizeAndVisibleLines();
}

/**
 * Finds the largest font size at which a text fits, by binary search. Only multiples of the text's `step` are tried.
 * All font sizes are in unscaled pixels, as in the document.
 */
class FontSizeSearch {
  private readonly font: FontMeasures;
  /** The smallest and the largest font size that may fit, as multiples of the `step`. */
  private minSizeInSteps: number;
  private maxSizeInSteps: number;

  constructor(readonly text: FittedText) {
    const { step } = text.limits;
    this.font = measureFont(text);
    this.minSizeInSteps = Math.ceil(this.font.minSize / step);
    this.maxSizeInSteps = Math.floor(findMaxFontSize(text, this.font) / step);
  }

  get hasSizesToTry(): boolean {
    return this.minSizeInSteps <= this.maxSizeInSteps;
  }

  applyNextSize(): void {
    this.applyFontSizeAndLines(this.nextStepCountToTry * this.text.limits.step);
  }

  narrowSearchByFit(): void {
    if (isTooLong(this.text)) this.maxSizeInSteps = this.nextStepCountToTry - 1;
    else this.minSizeInSteps = this.nextStepCountToTry + 1;
  }

  /** Called after the search. If no size fits, the text gets its smallest size. */
  setFoundSizeAndVisibleLines(): void {
    this.applyFontSizeAndLines(Math.max(this.font.minSize, this.maxSizeInSteps * this.text.limits.step));
  }

  private get nextStepCountToTry(): number {
    // For a single line, the upper limit is nearly always the result, so it is tried first.
    return this.text.limits.maxLines === 1
      ? this.maxSizeInSteps
      : Math.ceil((this.minSizeInSteps + this.maxSizeInSteps) / 2);
  }

  /** Applies a font size, and lets the text show as many lines as fit at this size. */
  private applyFontSizeAndLines(fontSize: number): void {
    const { text, font } = this;
    text.element.style.fontSize = toTextScaledLength(fontSize * text.limits.scale);
    text.element.style.lineHeight = String(font.lineHeightRatio);
    text.lineHeight = fontSize * font.screenScale * font.lineHeightRatio;
    applyVisibleLines(text);
  }
}

interface FontMeasures {
  /** The font size before the text shrinks, in unscaled pixels. */
  readonly normalSize: number;
  /** The smallest font size that the text can have, in unscaled pixels. */
  readonly minSize: number;
  /** How much the text is enlarged on the screen: its displayed font size divided by its font size in the document. */
  readonly screenScale: number;
  /** The line height divided by the font size. */
  readonly lineHeightRatio: number;
}

/** Measures the font of a text. Call this before the text is shrunk. */
function measureFont(text: FittedText): FontMeasures {
  const style = getComputedStyle(text.element);
  const sizeOnScreen = Number.parseFloat(style.fontSize);
  // Texts are scaled by the shopper's text size setting, as far as this part of the page allows it, and by the
  // document's `textScaleFactor`.
  const screenScale = phoneFontScale() * localFontScale(text.element) * text.limits.scale;
  return {
    normalSize: sizeOnScreen / screenScale,
    minSize: readMinFontSize(text),
    screenScale,
    lineHeightRatio: Number.parseFloat(style.lineHeight) / sizeOnScreen,
  };
}

/**
 * Returns an upper limit for the font size, in unscaled pixels. A text with several lines may need a smaller size. Call
 * this before the text is shrunk, because the text is measured at its normal size.
 */
function findMaxFontSize({ element, limits, height }: FittedText, font: FontMeasures): number {
  const maxByHeight = height === undefined ? font.normalSize : height / font.lineHeightRatio / font.screenScale;
  // The width of a single line is proportional to the font size.
  const widthRatio = limits.maxLines === 1 ? element.clientWidth / element.scrollWidth : 1;
  return Math.min(font.normalSize * widthRatio, maxByHeight);
}

/** Returns the smallest font size in pixels, before the shopper's text size setting is applied. */
function readMinFontSize({ element, limits: { minFontSize } }: FittedText): number {
  if (typeof minFontSize === 'number') return minFontSize;
  const minFontSizeRem = Number.parseFloat(readCssTokenValue(element, minFontSize));
  return (minFontSizeRem * 16) / localFontScale(element);
}

/**
 * Wraps texts that are too long for a single line. Texts without `canAddLines` stay on one line, unless the shopper has
 * increased the text size.
 */
function wrapSingleLines(texts: readonly FittedText[]): void {
  removeLineLimit(texts.filter(({ limits }) => limits.canAddLines));
  addLinesForLargeLetters(texts.filter(({ limits }) => !limits.canAddLines));
  const textsAllowedToWrap = texts.filter((text) => countVisibleLines(text) > 1);
  // The style sheet prevents line breaks in these texts until they have the attribute `data-longer`.
  for (const { element } of textsAllowedToWrap) element.dataset.longer = '';
  // Lines only break between words, so a long word may still not fit.
  shrinkToLongestWord(textsAllowedToWrap);
}

/**
 * Allows any number of lines. This is used for the labels of buttons, which must be readable as a whole, even if the
 * button becomes higher.
 */
function removeLineLimit(texts: readonly FittedText[]): void {
  for (const text of texts) {
    text.maxLines = Number.POSITIVE_INFINITY;
    text.height = undefined;
  }
}

/**
 * Shrinks each text until its longest word fits into a line. If the word would become too small to read, it is split
 * instead.
 */
function shrinkToLongestWord(texts: readonly FittedText[]): void {
  const measureFittingScale = ({ element }: FittedText) => element.clientWidth / element.scrollWidth;
  measureAllThenChange(texts, measureFittingScale, ({ element: { style } }, fittingScale) => {
    if (fittingScale < 0.5) style.overflowWrap = 'anywhere';
    else if (fittingScale < 1) style.fontSize = `calc(${style.fontSize} * ${fittingScale})`;
  });
}

/** Marks each text with the way in which it is cut off. The style sheet has rules for these marks. */
function markCutTexts(texts: readonly FittedText[]): void {
  measureAllThenChange(texts, chooseCutMark, ({ element }, mark) => {
    element.dataset.cut = mark;
  });
}

/** Returns the side where a text is cut off, or "words" if its words must be split. */
function chooseCutMark(text: FittedText): 'left' | 'right' | 'words' {
  // If the number of lines isn't limited, a text is only too long if one of its words is wider than a line.
  if (countVisibleLines(text) === Number.POSITIVE_INFINITY) return 'words';
  return isRightToLeft(text.element) ? 'left' : 'right';
}

/** The widths of a text and of the elements around it, while the text has its normal size. */
interface NormalWidths {
  readonly text: FittedText;
  readonly textWidth: number;
  readonly ancestors: readonly { readonly ancestor: HTMLElement; readonly normalWidth: number }[];
}

function measureWidths(text: FittedText): NormalWidths {
  const ancestors = findAncestors(text.element).map((ancestor) => ({ ancestor, normalWidth: ancestor.offsetWidth }));
  return { text, textWidth: text.element.clientWidth, ancestors };
}

function findAncestors({ parentElement }: HTMLElement): HTMLElement[] {
  return parentElement ? [parentElement, ...findAncestors(parentElement)] : [];
}

/**
 * Returns the ancestor that makes the text narrower than its normal width, or undefined if the text has its normal
 * width. An ancestor that fits its content shrinks together with the text, so it isn't the cause. The cause is the
 * nearest ancestor that hasn't shrunk.
 */
function findLimitingAncestor({ text, textWidth, ancestors }: NormalWidths): HTMLElement | undefined {
  if (text.element.clientWidth >= textWidth) return undefined;
  // Elements with `display: contents` have no width, so they can't limit the text.
  const withWidth = ancestors.filter(({ normalWidth }) => normalWidth > 0);
  return withWidth.find(({ ancestor, normalWidth }) => ancestor.offsetWidth === normalWidth)?.ancestor;
}
