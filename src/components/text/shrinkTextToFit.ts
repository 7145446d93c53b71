import { fontScaleRelativeToPhoneSetting, phoneFontScale, toTextScaledLength } from '../../design/fontScale';
import { readCssTokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';
import { subscribeToRowsFarFromScreen } from '../../engine/nodes/RestingRows';
import { isRightToLeft } from '../../platform/isRightToLeft';

interface TextLimits {
  /** The maximum number of lines in the phone's normal text size. Infinity if there is no maximum. */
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

/**
 * Shrinks a text until it fits into its space, and again whenever that space changes. The returned function ends this.
 * All texts are fitted together, after the layout and before the browser paints: first all sizes are read, then all
 * font sizes are written. Texts far off the screen wait until they come nearer.
 */
export function shrinkTextToFit(element: HTMLElement, limits: TextLimits): () => void {
  const text: FittedText = { element, limits, maxLines: limits.maxLines, lineHeight: 0 };
  observer ??= observeTexts();
  texts.set(element, text);
  observer.observe(element);
  requestFit();
  return () => {
    texts.delete(element);
    pendingTexts.delete(text);
    observer?.unobserve(element);
    restoreFullSize(text);
  };
}

interface FittedText {
  readonly element: HTMLElement;
  readonly limits: TextLimits;
  /**
   * The maximum number of lines at the text size that the shopper has set on the phone. A larger text size allows more
   * lines than `limits.maxLines`.
   */
  maxLines: number;
  /** The available height in pixels. Undefined if it isn't limited. */
  height?: number | undefined;
  /** The height of a line in pixels. Only known for texts with a limited `height`, or whose font size was reduced. */
  lineHeight: number;
  /** The last size of the element that was observed: its width and, if the height is limited, its height. */
  size?: string | undefined;
  /**
   * Only set if the element is just as wide as its text. Such an element doesn't grow when there is more space, so the
   * space around it is observed instead.
   */
  space?: SharedSpace | undefined;
}

/** Texts inside one element that share its width. None of them has a width of its own. */
interface SharedSpace {
  readonly element: HTMLElement;
  readonly texts: Set<FittedText>;
  readonly observer: ResizeObserver;
}

const texts = new Map<Element, FittedText>();
/** The texts whose space has changed since they were fitted. */
const pendingTexts = new Set<FittedText>();
let observer: ResizeObserver | undefined;

/**
 * An invisible line near the root of the document. The pending texts are fitted when a ResizeObserver reports this
 * line. Within a frame, each further report only contains elements that are deeper in the document than those before.
 * Because the line is so close to the root, texts that are resized by the fitting can still be reported in the same
 * frame.
 */
let ruler: HTMLElement;
let rulerSize: string | undefined;
let isFitRequested = false;

function observeTexts(): ResizeObserver {
  ruler = appendRuler();
  // The width of a text changes when its font loads. Each font is handled when it arrives, without waiting for the
  // others.
  for (const font of document.fonts) void font.loaded.then(refitAllTexts, () => {});
  subscribeToRowsFarFromScreen(pauseOrResumeTexts);
  return new ResizeObserver(handleResizes);
}

function appendRuler(): HTMLElement {
  const line = document.createElement('div');
  line.style.cssText = 'position: fixed; inset: 0 0 auto; height: 1rem; visibility: hidden';
  document.documentElement.append(line);
  return line;
}

/** Called when the browser stops laying out some rows of a long list, far from the screen, and when it resumes. */
function pauseOrResumeTexts(rows: Element, arePaused: boolean): void {
  for (const element of rows.querySelectorAll('*')) {
    const text = texts.get(element);
    if (!text) continue;
    if (arePaused) observer?.unobserve(element);
    else observer?.observe(element);
    // While the browser doesn't lay out the rows, changes of the space around the text aren't noticed. The size is
    // forgotten, so that the text is fitted again when the rows are laid out again.
    if (text.space) forgetSize(text);
  }
}

function refitAllTexts(): void {
  for (const text of texts.values()) {
    forgetSize(text);
    observer?.unobserve(text.element);
    observer?.observe(text.element);
  }
  requestFit();
}

/** Lets the next observation count as a change, even if the size is the same as before. */
function forgetSize(text: FittedText): void {
  text.size = undefined;
  stopObservingSpace(text);
}

/**
 * Requests that the pending texts are fitted in the current frame. Observing the `ruler` again makes the browser call
 * `handleResizes`, which fits the texts.
 */
function requestFit(): void {
  if (isFitRequested) return;
  isFitRequested = true;
  observer?.unobserve(ruler);
  observer?.observe(ruler);
}

/** Called by the browser when observed elements were resized. Finds the texts among them, and fits all of them together. */
function handleResizes(entries: readonly ResizeObserverEntry[]): void {
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (text) noteTextSize(text, contentRect);
  }
  // Fitting a text can resize others, which the browser should report before it paints. But it calls this function
  // several times in a frame, each time only with elements that are deeper in the document than those before. So texts
  // are only fitted when it reports the `ruler`, an invisible line directly below the root: all texts are deeper.
  const rulerEntry = entries.find(({ target }) => target === ruler);
  if (rulerEntry) {
    refitAllTextsIfPageSizeChanged(rulerEntry.contentRect);
    fitPendingTexts();
  } else if (pendingTexts.size > 0) {
    // In the next frame, `requestFit` makes the browser report the `ruler`.
    requestAnimationFrame(requestFit);
  }
}

function fitPendingTexts(): void {
  isFitRequested = false;
  fitAll([...pendingTexts]);
  pendingTexts.clear();
}

function noteTextSize(text: FittedText, { width, height }: DOMRectReadOnly): void {
  const size = `${width} ${text.limits.isHeightLimited ? height : ''}`;
  // If `text.space` is observed, the text has only changed its size because it was just fitted, so it needn't be fitted
  // again.
  if (text.size !== size && !text.space) pendingTexts.add(text);
  text.size = size;
}

/**
 * Fits all texts again if the width of the page or the shopper's text size setting has changed. The `ruler` is as wide
 * as the page, and its height follows the text size.
 */
function refitAllTextsIfPageSizeChanged({ width, height }: DOMRectReadOnly): void {
  const size = `${width} ${height}`;
  if (rulerSize !== undefined && rulerSize !== size) requestAnimationFrame(refitAllTexts);
  rulerSize = size;
}

/**
 * Gives each text the largest font size at which it fits. A text that is too long even in its smallest size gets more
 * lines, or is cut off. Each step changes the elements, and `isTooLong` measures them again after it.
 */
function fitAll(candidates: readonly FittedText[]): void {
  for (const text of candidates) restoreFullSize(text);
  addLinesForLargeLetters(candidates.filter(({ limits }) => limits.maxLines > 1));
  limitLinesToHeight(candidates.filter(({ limits }) => limits.isHeightLimited));

  const tooLongInFullSize = candidates.filter(isTooLong);
  const normalWidths = tooLongInFullSize.map(measureWidths);
  applyLargestFittingSizes(tooLongInFullSize.map((text) => new FontSizeSearch(text)));

  const tooLongInSmallestSize = tooLongInFullSize.filter(isTooLong);
  wrapToMoreLines(tooLongInSmallestSize.filter(({ limits }) => limits.maxLines === 1));

  markCutTexts(tooLongInSmallestSize.filter(isTooLong));
  for (const widths of normalWidths) refitWhenSpaceChanges(widths);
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
  for (const search of searches) search.applyFoundSize();
}

/**
 * Calls `measure` for all items, and then `change` with the results. If each item were changed right after it is
 * measured, the browser would have to calculate the layout again for every item.
 */
function measureAllThenChange<T, M>(
  items: readonly T[],
  measure: (item: T) => M,
  change: (item: T, measured: M) => void,
): void {
  const measured = items.map((item) => [item, measure(item)] as const);
  for (const [item, measurement] of measured) change(item, measurement);
}

/**
 * Marks each text for the style sheet: "left" or "right" is the side where the text is cut off, and "words" means that
 * its words must be split.
 */
function markCutTexts(texts: readonly FittedText[]): void {
  const findMark = (text: FittedText) => {
    if (countVisibleLines(text) === Number.POSITIVE_INFINITY) return 'words';
    return isRightToLeft(text.element) ? 'left' : 'right';
  };
  measureAllThenChange(texts, findMark, ({ element }, mark) => {
    element.dataset.cut = mark;
  });
}

/**
 * Returns the maximum number of lines at the text size that the shopper has set on the phone. A larger text needs more
 * lines. One more line is added, because lines break between words and are rarely full.
 */
function scaleMaxLines({ element, limits: { maxLines } }: FittedText): number {
  const scale = phoneFontScale() * fontScaleRelativeToPhoneSetting(element);
  return scale > 1 ? Math.floor(maxLines * scale) + 1 : maxLines;
}

function addLinesForLargeLetters(texts: readonly FittedText[]): void {
  measureAllThenChange(texts, scaleMaxLines, (text, maxLines) => {
    text.maxLines = maxLines;
    applyVisibleLines(text);
  });
}

/**
 * Wraps texts that are too long for one line. Labels get as many lines as they need, other texts only get more lines if
 * the shopper has increased the text size.
 */
function wrapToMoreLines(texts: readonly FittedText[]): void {
  const findMaxLines = (text: FittedText) => (text.limits.canAddLines ? Number.POSITIVE_INFINITY : scaleMaxLines(text));
  measureAllThenChange(texts, findMaxLines, (text, maxLines) => {
    text.maxLines = maxLines;
    // A label must be readable as a whole, even if its button becomes higher than planned.
    if (text.limits.canAddLines) text.height = undefined;
    applyVisibleLines(text);
  });
  const wrappedElements = texts.filter((text) => countVisibleLines(text) > 1).map(({ element }) => element);
  for (const element of wrappedElements) element.dataset.longer = '';
  // Lines only break between words, so a long word may still not fit.
  shrinkToLongestWord(wrappedElements);
}

/**
 * Shrinks each text until its longest word fits into a line. If the word would become too small to read, it is split
 * instead.
 */
function shrinkToLongestWord(elements: readonly HTMLElement[]): void {
  const findFittingScale = ({ clientWidth, scrollWidth }: HTMLElement) => clientWidth / scrollWidth;
  measureAllThenChange(elements, findFittingScale, ({ style }, scale) => {
    if (scale < 0.5) style.overflowWrap = 'anywhere';
    else if (scale < 1) style.fontSize = `calc(${style.fontSize} * ${scale})`;
  });
}

/**
 * Gives the text its normal size again, by resetting everything that the last fitting has changed: the measured values
 * in `text`, the font size and number of lines in the element's `style`, and the marks in its `dataset`.
 */
function restoreFullSize(text: FittedText): void {
  const { element, limits } = text;
  // The space around a text is only observed while the text is shrunk.
  stopObservingSpace(text);
  text.height = undefined;
  text.maxLines = limits.maxLines;
  // Most texts fit without changes, so they have no inline style. These texts are skipped, so that the browser needn't
  // calculate their styles again.
  if (!element.style.length) return;
  element.removeAttribute('style');
  delete element.dataset.cut;
  delete element.dataset.longer;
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

/** Sets the CSS variable `--lines`, unless the text shows as many lines as its CSS class says. */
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
  // Letters may reach a little below their line.
  const toleratedShare = 0.5 / lines;
  return element.scrollHeight > element.clientHeight * (1 + toleratedShare);
}

/**
 * Finds the largest font size at which a text fits, by binary search. The sizes are in unscaled pixels: the shopper's
 * text size setting and the `scale` of the text are applied later. Only multiples of the text's `step` are tried.
 */
class FontSizeSearch {
  private readonly minFontSize: number;
  /** The line height divided by the font size. */
  private readonly lineHeightRatio: number;
  /** The number of pixels on the screen for each unscaled pixel of the font size. */
  private readonly screenScale: number;
  /** The bounds of the search: the smallest and the largest font size that may fit, each divided by the `step`. */
  private minSteps: number;
  private maxSteps: number;

  /**
   * Measures the text to find the smallest and the largest font size to try. The text must still have its normal size.
   */
  constructor(readonly text: FittedText) {
    const { element, limits } = text;
    const style = getComputedStyle(element);
    const normalSizeOnScreen = Number.parseFloat(style.fontSize);
    const lineHeightOnScreen = Number.parseFloat(style.lineHeight);
    this.lineHeightRatio = lineHeightOnScreen / normalSizeOnScreen;
    // The phone's text size setting enlarges the text, a part of the page can limit that, and the document's
    // `textScaleFactor` multiplies the result.
    this.screenScale = phoneFontScale() * fontScaleRelativeToPhoneSetting(element) * limits.scale;
    this.minFontSize = readMinFontSize(text);
    const maxSizeOnScreen = estimateUpperLimitOfFontSize(text, normalSizeOnScreen, this.lineHeightRatio);
    this.minSteps = Math.ceil(this.minFontSize / limits.step);
    this.maxSteps = Math.floor(maxSizeOnScreen / this.screenScale / limits.step);
  }

  get hasSizesToTry(): boolean {
    return this.minSteps <= this.maxSteps;
  }

  applyNextSize(): void {
    this.applyFontSizeAndLines(this.nextStepCount * this.text.limits.step);
  }

  narrowSearchByFit(): void {
    if (isTooLong(this.text)) this.maxSteps = this.nextStepCount - 1;
    else this.minSteps = this.nextStepCount + 1;
  }

  /** Called after the search. If no size fits, the text gets its smallest size. */
  applyFoundSize(): void {
    this.applyFontSizeAndLines(Math.max(this.minFontSize, this.maxSteps * this.text.limits.step));
  }

  private get nextStepCount(): number {
    // For a single line, the upper limit is nearly always the result, so it is tried first.
    return this.text.limits.maxLines === 1 ? this.maxSteps : Math.ceil((this.minSteps + this.maxSteps) / 2);
  }

  /** Applies a font size, and lets the text show as many lines as fit at this size. */
  private applyFontSizeAndLines(fontSize: number): void {
    const { text, lineHeightRatio } = this;
    text.element.style.fontSize = toTextScaledLength(fontSize * text.limits.scale);
    text.element.style.lineHeight = String(lineHeightRatio);
    text.lineHeight = fontSize * this.screenScale * lineHeightRatio;
    applyVisibleLines(text);
  }
}

/** Returns an upper limit for the font size, in pixels on the screen. Several lines may need a smaller size. */
function estimateUpperLimitOfFontSize(text: FittedText, normalSize: number, lineHeightRatio: number): number {
  const { element, limits, height = Number.POSITIVE_INFINITY } = text;
  const limitByHeight = Math.min(normalSize, height / lineHeightRatio);
  if (limits.maxLines !== 1) return limitByHeight;
  // The width of a single line is proportional to the font size.
  return Math.min(limitByHeight, (element.clientWidth / element.scrollWidth) * normalSize);
}

/** Returns the smallest font size in pixels, before the shopper's text size setting is applied. */
function readMinFontSize({ element, limits: { minFontSize } }: FittedText): number {
  if (typeof minFontSize === 'number') return minFontSize;
  const minFontSizeRem = Number.parseFloat(readCssTokenValue(element, minFontSize));
  return (minFontSizeRem * 16) / fontScaleRelativeToPhoneSetting(element);
}

/** The widths of a text and of the elements around it, while the text has its normal size. */
interface NormalWidths {
  readonly text: FittedText;
  readonly width: number;
  readonly ancestors: readonly (readonly [ancestor: HTMLElement, width: number])[];
}

function measureWidths(text: FittedText): NormalWidths {
  const ancestors = findAncestors(text.element).map((ancestor) => [ancestor, ancestor.offsetWidth] as const);
  return { text, width: text.element.clientWidth, ancestors };
}

function findAncestors({ parentElement }: HTMLElement): HTMLElement[] {
  return parentElement ? [parentElement, ...findAncestors(parentElement)] : [];
}

/**
 * Called after a text was fitted. If the text has become narrower, it is fitted again as soon as there is more space.
 * The nearest ancestor that has kept its width limits the space, so only that ancestor is observed.
 */
function refitWhenSpaceChanges({ text, width, ancestors }: NormalWidths): void {
  if (text.element.clientWidth >= width) return;
  const [limitingAncestor] =
    ancestors.find(([ancestor, normalWidth]) => normalWidth > 0 && ancestor.offsetWidth === normalWidth) ?? [];
  if (limitingAncestor) observeSpaceTogether(text, limitingAncestor);
}

const sharedSpaces = new Map<HTMLElement, SharedSpace>();

function observeSpaceTogether(text: FittedText, element: HTMLElement): void {
  text.space = sharedSpaces.get(element) ?? observeSpace(element, text.limits.isHeightLimited);
  text.space.texts.add(text);
  sharedSpaces.set(element, text.space);
}

/**
 * Called before a text is fitted again or removed. Shrunk texts in the same element share an observer, which is
 * disconnected when the last of these texts is removed from it.
 */
function stopObservingSpace(text: FittedText): void {
  const { space } = text;
  if (!space) return;
  text.space = undefined;
  space.texts.delete(text);
  if (space.texts.size > 0) return;
  space.observer.disconnect();
  sharedSpaces.delete(space.element);
}

/**
 * Fits all texts in an element again when the width of the element or of one of its children changes. The texts are
 * fitted together: fitting one text changes the space of the next, so fitting them one by one might never end. Fitting
 * ends this observation. If a text has to shrink again, a new observation begins.
 */
function observeSpace(element: HTMLElement, isHeightLimited: boolean): SharedSpace {
  const observedElements = () => [element, ...element.children] as HTMLElement[];
  const readSizes = () => {
    const height = isHeightLimited ? element.offsetHeight : 0;
    return [height, ...observedElements().map(({ offsetWidth }) => offsetWidth)].join();
  };
  // The browser also calls the observer when the observation begins, although no size has changed yet.
  const initialSizes = readSizes();
  const texts = new Set<FittedText>();
  const observer = new ResizeObserver(() => {
    if (readSizes() === initialSizes) return;
    for (const text of texts) pendingTexts.add(text);
    requestAnimationFrame(requestFit);
  });
  for (const observed of observedElements()) observer.observe(observed);
  return { element, texts, observer };
}
