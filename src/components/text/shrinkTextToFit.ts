import { fontScaleRelativeToPhone, phoneFontScale, toTextScaledLength } from '../../design/fontScale';
import { readCssTokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';
import { subscribeToRenderingPausesOfRows } from '../../engine/nodes/RestingRows';
import { isRightToLeft } from '../../platform/isRightToLeft';

interface TextLimits {
  /** The maximum number of lines, or 0 if there is no maximum. Shoppers who have set larger letters get more lines. */
  readonly lines: number;
  /** Whether a text that is too long gets more lines instead of being cut off. */
  readonly canAddLines: boolean;
  /** Whether the height of the text is limited by an element around it. */
  readonly isHeightLimited: boolean;
  /** The smallest font size: a token, or a number of pixels. If the text is still too long, it is cut off. */
  readonly minFontSize: FontSizeToken | number;
  /** The font size is a multiple of this number of pixels. */
  readonly step: number;
  readonly scale: number;
}

/**
 * Shrinks a text until it fits into its space, and again whenever that space changes. The returned function ends this.
 * All texts are fitted together, after the layout and before the browser paints: first all sizes are read, then all
 * font sizes are written. Texts far off the screen wait until they come nearer.
 */
export function shrinkTextToFit(element: HTMLElement, limits: TextLimits): () => void {
  const lines = limits.lines || Number.POSITIVE_INFINITY;
  const text: FittedText = { element, limits, maxLines: lines, lines };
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
  /** The maximum number of lines with the shopper's text size setting. */
  maxLines: number;
  /** How many lines fit into the available height at the current font size. */
  lines: number;
  /** The available height in pixels. Undefined if it isn't limited. */
  height?: number | undefined;
  /** The last size of the element that was observed: its width and, if the height is limited, its height. */
  size?: string | undefined;
  /**
   * Ends the observation of the space around the text. An element that is only as wide as its text doesn't change its
   * size when there is more space, so an element around it is observed instead.
   */
  stopWatchingSpace?: (() => void) | undefined;
}

const texts = new Map<Element, FittedText>();
const pendingTexts = new Set<FittedText>();
let observer: ResizeObserver | undefined;

/**
 * An invisible line at the top of the document, which is observed together with the texts. When its size is reported,
 * all texts are fitted. Within one frame, a ResizeObserver only reports elements that are deeper in the document than
 * those it has reported before. The line is close to the root, so texts that change their size during the fitting can
 * still be reported in the same frame.
 */
let ruler: HTMLElement;
let rulerSize: string | undefined;
let isFitRequested = false;

function observeTexts(): ResizeObserver {
  ruler = appendRuler();
  // The width of a text changes when its font loads. Each font is handled when it arrives, without waiting for the
  // others.
  for (const font of document.fonts) void font.loaded.then(refitAllTexts, () => {});
  subscribeToRenderingPausesOfRows(observeTextsUnlessPaused);
  return new ResizeObserver(handleResizes);
}

function appendRuler(): HTMLElement {
  const line = document.createElement('div');
  line.style.cssText = 'position: fixed; inset: 0 0 auto; height: 1rem; visibility: hidden';
  document.documentElement.append(line);
  return line;
}

/** Called when rows of a long list come near the screen, or are so far away that they aren't laid out any more. */
function observeTextsUnlessPaused(rows: Element, areResting: boolean): void {
  for (const element of rows.querySelectorAll('*')) {
    const text = texts.get(element);
    if (!text) continue;
    if (areResting) observer?.unobserve(element);
    else observer?.observe(element);
    // The space around the text may have changed while its row was too far from the screen to be laid out.
    if (text.stopWatchingSpace) forgetSize(text);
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
  text.stopWatchingSpace?.();
}

function requestFit(): void {
  if (isFitRequested) return;
  isFitRequested = true;
  observer?.unobserve(ruler);
  observer?.observe(ruler);
}

function handleResizes(entries: readonly ResizeObserverEntry[]): void {
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (text) noteTextSize(text, contentRect);
  }
  // `requestFit` makes the observer report the ruler, together with all texts whose size has changed.
  const rulerEntry = entries.find(({ target }) => target === ruler);
  if (rulerEntry) {
    refitAllTextsIfPageSizeChanged(rulerEntry.contentRect);
    isFitRequested = false;
    fitAll([...pendingTexts]);
    pendingTexts.clear();
  } else if (pendingTexts.size > 0) {
    requestAnimationFrame(requestFit);
  }
}

function noteTextSize(text: FittedText, { width, height }: DOMRectReadOnly): void {
  const size = `${width} ${text.limits.isHeightLimited ? height : ''}`;
  if (text.size !== size && !text.stopWatchingSpace) pendingTexts.add(text);
  text.size = size;
}

/**
 * The ruler is as wide as the page, and its height follows the shopper's text size setting. If one of them has changed,
 * all texts are fitted again.
 */
function refitAllTextsIfPageSizeChanged({ width, height }: DOMRectReadOnly): void {
  const size = `${width} ${height}`;
  if (rulerSize !== undefined && rulerSize !== size) requestAnimationFrame(refitAllTexts);
  rulerSize = size;
}

function fitAll(candidates: readonly FittedText[]): void {
  for (const text of candidates) restoreFullSize(text);
  setAllowedLines(candidates.filter(({ limits }) => limits.lines > 1));
  measureHeights(candidates.filter(({ limits }) => limits.isHeightLimited));
  const searches = candidates.filter(isTooLong).map((text) => new FontSizeSearch(text));
  applyLargestFittingSizes(searches);
  const tooLongTexts = searches.map(({ text }) => text).filter(isTooLong);
  wrapToMoreLines(tooLongTexts.filter(({ limits }) => limits.lines === 1));
  markCutTexts(tooLongTexts.filter(isTooLong));
  for (const search of searches) search.refitWhenSpaceChanges();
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

/** Tells the style sheet at which side a text is cut off, or that its words have to be split. */
function markCutTexts(texts: readonly FittedText[]): void {
  const marks = texts.map(({ element, lines }) => {
    if (lines === Number.POSITIVE_INFINITY) return 'words';
    return isRightToLeft(element) ? 'left' : 'right';
  });
  texts.forEach(({ element }, index) => {
    element.dataset.cut = marks[index];
  });
}

/**
 * Returns the maximum number of lines with the shopper's text size setting. Larger letters need more lines. One more
 * line is added, because lines break between words and are rarely full.
 */
function allowedLines({ element, limits: { lines } }: FittedText): number {
  const scale = phoneFontScale() * fontScaleRelativeToPhone(element);
  return scale > 1 ? Math.floor(lines * scale) + 1 : lines;
}

function setAllowedLines(texts: readonly FittedText[]): void {
  const lines = texts.map(allowedLines);
  texts.forEach((text, index) => {
    text.maxLines = lines[index] ?? text.limits.lines;
    limitLines(text);
  });
}

/**
 * Wraps texts that are too long for one line. Labels get as many lines as they need. Other texts only get more lines if
 * the shopper has set larger letters.
 */
function wrapToMoreLines(texts: readonly FittedText[]): void {
  // All values are read before the first text is changed, so that the browser calculates the layout only once.
  const maxLines = texts.map((text) => (text.limits.canAddLines ? Number.POSITIVE_INFINITY : allowedLines(text)));
  const lineHeights = texts.map(({ element }) => Number.parseFloat(getComputedStyle(element).lineHeight));
  texts.forEach((text, index) => {
    text.maxLines = maxLines[index] ?? 1;
    if (text.limits.canAddLines) text.height = undefined;
    limitLines(text, lineHeights[index]);
  });
  const wrappedElements = texts.filter(({ lines }) => lines > 1).map(({ element }) => element);
  for (const element of wrappedElements) element.dataset.longer = '';
  shrinkToLongestWord(wrappedElements);
}

/**
 * Shrinks each text until its longest word fits into a line. If the word would become too small to read, it is split
 * instead.
 */
function shrinkToLongestWord(elements: readonly HTMLElement[]): void {
  const scales = elements.map(({ clientWidth, scrollWidth }) => clientWidth / scrollWidth);
  elements.forEach(({ style }, index) => {
    const scale = scales[index] ?? 1;
    if (scale < 0.5) style.overflowWrap = 'anywhere';
    else if (scale < 1) style.fontSize = `calc(${style.fontSize} * ${scale})`;
  });
}

/** Undoes the changes of the last fitting, so that the text has its normal size again. */
function restoreFullSize(text: FittedText): void {
  const { element, limits } = text;
  text.stopWatchingSpace?.();
  if (!element.style.length) return;
  element.removeAttribute('style');
  delete element.dataset.cut;
  delete element.dataset.longer;
  text.maxLines = limits.lines || Number.POSITIVE_INFINITY;
  text.lines = text.maxLines;
}

/**
 * Measures the height that is available for each text. Meanwhile the texts are as high as the elements around them
 * allow.
 */
function measureHeights(texts: readonly FittedText[]): void {
  for (const { element } of texts) element.dataset.measured = '';
  const lineHeights = texts.map((text) => {
    const style = getComputedStyle(text.element);
    const padding = Number.parseFloat(style.paddingTop) + Number.parseFloat(style.paddingBottom);
    const isEndless = style.getPropertyValue('--fill-height') === 'auto';
    text.height = isEndless ? undefined : text.element.clientHeight - padding;
    return Number.parseFloat(style.lineHeight);
  });
  for (const { element } of texts) delete element.dataset.measured;
  texts.forEach((text, index) => {
    limitLines(text, lineHeights[index]);
  });
}

/** Sets the number of lines that fit into the available height. */
function limitLines(text: FittedText, lineHeight = 0): void {
  const { element, limits, maxLines, height } = text;
  // Browsers round heights to whole pixels, so half a pixel may be missing.
  text.lines = height === undefined ? maxLines : Math.min(maxLines, Math.floor((height + 0.5) / lineHeight));
  // The CSS class of the text already contains the normal number of lines.
  const isNormal = height === undefined && maxLines === limits.lines;
  if (isNormal || !Number.isFinite(text.lines)) return;
  element.style.setProperty('--lines', String(Math.max(1, text.lines)));
}

function isTooLong({ element, lines }: FittedText): boolean {
  if (lines < 1 || element.scrollWidth > element.clientWidth) return true;
  if (lines === Number.POSITIVE_INFINITY) return false;
  // Letters may reach a little below their line.
  const toleratedShare = 0.5 / lines;
  return element.scrollHeight > element.clientHeight * (1 + toleratedShare);
}

/** Finds the largest font size at which a text fits, by binary search. The size is a multiple of the text's `step`. */
class FontSizeSearch {
  private readonly fullWidth: number;
  /** The elements around the text, with their widths while the text has its normal size. */
  private readonly ancestorWidths: readonly (readonly [ancestor: HTMLElement, width: number])[];
  private readonly minFontSizePx: number;
  /** The line height divided by the font size. */
  private readonly lineHeight: number;
  /** How many pixels on the screen one pixel of font size takes with the shopper's text size setting. */
  private readonly pixelsPerFontSize: number;
  private minSteps: number;
  private maxSteps: number;

  constructor(readonly text: FittedText) {
    const { element, limits } = text;
    const { fontSize, lineHeight } = getComputedStyle(element);
    const fontSizePx = Number.parseFloat(fontSize);
    const letterScale = fontScaleRelativeToPhone(element);
    this.fullWidth = element.clientWidth;
    this.ancestorWidths = findAncestors(element).map((ancestor) => [ancestor, ancestor.offsetWidth]);
    this.lineHeight = Number.parseFloat(lineHeight) / fontSizePx;
    this.pixelsPerFontSize = phoneFontScale() * letterScale * limits.scale;
    this.minFontSizePx = readMinFontSize(text, letterScale);
    this.minSteps = Math.ceil(this.minFontSizePx / limits.step);
    this.maxSteps = Math.floor(this.findUpperLimit(fontSizePx) / this.pixelsPerFontSize / limits.step);
  }

  /** Returns the largest font size that can fit, in pixels on the screen. */
  private findUpperLimit(normalFontSizePx: number): number {
    const { element, limits, height = Number.POSITIVE_INFINITY } = this.text;
    const limitByHeight = Math.min(normalFontSizePx, height / this.lineHeight);
    if (limits.lines !== 1) return limitByHeight;
    // The width of a single line is proportional to the font size, so no search is needed.
    return Math.min(limitByHeight, (this.fullWidth / element.scrollWidth) * normalFontSizePx);
  }

  get hasSizesToTry(): boolean {
    return this.minSteps <= this.maxSteps;
  }

  applyNextSize(): void {
    this.setFontSize(this.nextSizeAsStepCount * this.text.limits.step);
  }

  narrowSearchByFit(): void {
    if (isTooLong(this.text)) this.maxSteps = this.nextSizeAsStepCount - 1;
    else this.minSteps = this.nextSizeAsStepCount + 1;
  }

  applyFoundSize(): void {
    this.setFontSize(Math.max(this.minFontSizePx, this.maxSteps * this.text.limits.step));
  }

  /**
   * Fits a text that has become narrower again when there is more space for it. The space is limited by the nearest
   * ancestor that hasn't become narrower together with the text, so only that ancestor is observed.
   */
  refitWhenSpaceChanges(): void {
    if (this.text.element.clientWidth >= this.fullWidth) return;
    const limitingAncestor = this.ancestorWidths.find(
      ([ancestor, width]) => width > 0 && ancestor.offsetWidth === width,
    )?.[0];
    if (limitingAncestor) watchSpace(limitingAncestor, this.text);
  }

  private get nextSizeAsStepCount(): number {
    return this.text.limits.lines === 1 ? this.maxSteps : Math.ceil((this.minSteps + this.maxSteps) / 2);
  }

  private setFontSize(fontSize: number): void {
    const { element, limits } = this.text;
    element.style.fontSize = toTextScaledLength(fontSize * limits.scale);
    element.style.lineHeight = String(this.lineHeight);
    limitLines(this.text, fontSize * this.pixelsPerFontSize * this.lineHeight);
  }
}

/** Returns the smallest font size in pixels, before the shopper's text size setting is applied. */
function readMinFontSize({ element, limits: { minFontSize } }: FittedText, letterScale: number): number {
  if (typeof minFontSize === 'number') return minFontSize;
  const minFontSizeRem = Number.parseFloat(readCssTokenValue(element, minFontSize));
  return (minFontSizeRem * 16) / letterScale;
}

/** Texts that are only as wide as their letters, and share the space of one element. */
interface SharedSpace {
  readonly texts: Set<FittedText>;
  readonly observer: ResizeObserver;
}

const sharedSpaces = new Map<HTMLElement, SharedSpace>();

function findAncestors({ parentElement }: HTMLElement): HTMLElement[] {
  return parentElement ? [parentElement, ...findAncestors(parentElement)] : [];
}

function watchSpace(element: HTMLElement, text: FittedText): void {
  const space = sharedSpaces.get(element) ?? createSharedSpace(element, text.limits.isHeightLimited);
  space.texts.add(text);
  text.stopWatchingSpace = () => {
    text.stopWatchingSpace = undefined;
    space.texts.delete(text);
    if (space.texts.size > 0) return;
    space.observer.disconnect();
    sharedSpaces.delete(element);
  };
}

/**
 * Fits all texts in an element again when the width of the element or of one of its children changes. All texts are
 * fitted at the same time. One after the other, each text would change the space of the next, and fitting might never
 * end.
 */
function createSharedSpace(element: HTMLElement, isHeightLimited: boolean): SharedSpace {
  const observedElements = () => [element, ...element.children] as HTMLElement[];
  const readSizes = () =>
    [isHeightLimited && element.offsetHeight, ...observedElements().map(({ offsetWidth }) => offsetWidth)].join();
  const fittedSizes = readSizes();
  const texts = new Set<FittedText>();
  const observer = new ResizeObserver(() => {
    if (readSizes() === fittedSizes) return;
    for (const text of texts) pendingTexts.add(text);
    requestAnimationFrame(requestFit);
  });
  for (const element of observedElements()) observer.observe(element);
  const space = { texts, observer };
  sharedSpaces.set(element, space);
  return space;
}
