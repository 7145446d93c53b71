import { fontScaleRelativeToPhone, phoneFontScale, toTextScaledLength } from '../../design/fontScale';
import { readCssTokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';
import { subscribeToRestingRows } from '../../engine/nodes/RestingRows';
import { isRightToLeft } from '../../platform/isRightToLeft';

interface TextLimits {
  /** How many lines the text may have in letters of the usual size; 0 for any number. */
  readonly lines: number;
  /** Rather than be cut it takes as many more as it needs. */
  readonly canAddLines: boolean;
  /** The place may be too low for that many. */
  readonly isHeightLimited: boolean;
  /** The size below which the text is cut rather than shrunk: a token, or pixels. */
  readonly minFontSize: FontSizeToken | number;
  /** Sizes are multiples of this many pixels. */
  readonly step: number;
  readonly scale: number;
}

/**
 * Lets a text shrink that is too long for its space, now and whenever that space changes. The result ends it.
 *
 * All texts are looked at together, after the browser has laid out the page and before it paints: first all boxes are
 * read, then all sizes are written. Texts that are too far off the screen to be laid out wait until they come near.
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
  /** How many lines it may have in the letters of its place. */
  maxLines: number;
  /** How many of them there is room for at its present size. */
  lines: number;
  /** The height that its place offers, if that has an end. */
  height?: number | undefined;
  /** Its width, and where that counts its height. */
  size?: string | undefined;
  /** A box that is no wider than its letters tells nothing of its room. So that is followed, until this ends it. */
  stopWatchingSpace?: (() => void) | undefined;
}

const texts = new Map<Element, FittedText>();
const pendingTexts = new Set<FittedText>();
let observer: ResizeObserver | undefined;

/**
 * An empty line as wide as the page and as high as its letters, high up in the document. When the browser reports it
 * together with the texts, it takes whatever changes its size below as part of the same frame.
 */
let ruler: HTMLElement;
let rulerSize: string | undefined;
let isFitRequested = false;

function observeTexts(): ResizeObserver {
  ruler = document.createElement('div');
  ruler.style.cssText = 'position: fixed; inset: 0 0 auto; height: 1rem; visibility: hidden';
  document.documentElement.append(ruler);
  // Each font changes the widths of its texts as soon as it is there, however long another one takes.
  for (const font of document.fonts) void font.loaded.then(refitAllTexts, () => {});
  subscribeToRestingRows((rows, areResting) => {
    for (const element of rows.querySelectorAll('*')) {
      const text = texts.get(element);
      if (!text) continue;
      if (areResting) observer?.unobserve(element);
      else observer?.observe(element);
      // Its room may be another one by then.
      if (text.stopWatchingSpace) forgetSize(text);
    }
  });
  return new ResizeObserver(handleResizes);
}

function refitAllTexts(): void {
  for (const text of texts.values()) {
    forgetSize(text);
    observer?.unobserve(text.element);
    observer?.observe(text.element);
  }
  requestFit();
}

/** The next size that it tells is news, whatever it is. */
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
  let isTurn = false;
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (text) {
      const size = `${contentRect.width} ${text.limits.isHeightLimited ? contentRect.height : ''}`;
      if (text.size !== size && !text.stopWatchingSpace) pendingTexts.add(text);
      text.size = size;
    } else if (target === ruler) {
      isTurn = true;
      const size = `${contentRect.width} ${contentRect.height}`;
      if (rulerSize !== undefined && rulerSize !== size) requestAnimationFrame(refitAllTexts);
      rulerSize = size;
    }
  }
  if (isTurn) {
    isFitRequested = false;
    fitAll([...pendingTexts]);
    pendingTexts.clear();
  } else if (pendingTexts.size > 0) {
    requestAnimationFrame(requestFit);
  }
}

function fitAll(candidates: readonly FittedText[]): void {
  for (const text of candidates) restoreFullSize(text);
  setAllowedLines(candidates.filter(({ limits }) => limits.lines > 1));
  measureHeights(candidates.filter(({ limits }) => limits.isHeightLimited));
  const searches = candidates.filter(isTooLong).map((text) => new FontSizeSearch(text));
  for (let open = searches.filter(isSearching); open.length > 0; open = open.filter(isSearching)) {
    for (const search of open) search.applyNextSize();
    for (const search of open) search.narrowSearchByFit();
  }
  for (const search of searches) search.applyLargestFittingSize();
  const small = searches.map(({ text }) => text).filter(isTooLong);
  wrapToMoreLines(small.filter(({ limits }) => limits.lines === 1));
  const cut = small.filter(isTooLong);
  const losses = cut.map(({ element, lines }) => {
    if (lines === Number.POSITIVE_INFINITY) return 'words';
    return isRightToLeft(element) ? 'left' : 'right';
  });
  cut.forEach(({ element }, index) => {
    element.dataset.cut = losses[index];
  });
  for (const search of searches) search.refitWhenSpaceChanges();
}

/** As many as the same words need in larger letters: one more, as each line ends with a word. */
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

/** What is too long for one line goes on in others: a label in any number, all else as far as larger letters need them. */
function wrapToMoreLines(texts: readonly FittedText[]): void {
  const lines = texts.map((text) => (text.limits.canAddLines ? Number.POSITIVE_INFINITY : allowedLines(text)));
  const heights = texts.map(({ element }) => Number.parseFloat(getComputedStyle(element).lineHeight));
  const longer = texts.filter((text, index) => {
    text.maxLines = lines[index] ?? 1;
    if (text.limits.canAddLines) text.height = undefined;
    limitLines(text, heights[index]);
    if (text.lines > 1) text.element.dataset.longer = '';
    return text.lines > 1;
  });
  shrinkToLongestWord(longer.map(({ element }) => element));
}

/** The longest word decides how small they get. One that nobody could read by then breaks. */
function shrinkToLongestWord(lines: readonly HTMLElement[]): void {
  const shares = lines.map((line) => line.clientWidth / line.scrollWidth);
  lines.forEach(({ style }, index) => {
    const share = shares[index] ?? 1;
    if (share < 0.5) style.overflowWrap = 'anywhere';
    else if (share < 1) style.fontSize = `calc(${style.fontSize} * ${share})`;
  });
}

function isSearching(search: FontSizeSearch): boolean {
  return search.hasSizesToTry;
}

/** Back to the size that the text would like to have. */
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

/** For a moment the texts are as high as their places let them be. */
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

/** In a low place the height of its lines decides how many a text may have. */
function limitLines(text: FittedText, lineHeight = 0): void {
  const { element, limits, maxLines, height } = text;
  // The browser tells heights in whole pixels.
  text.lines = height === undefined ? maxLines : Math.min(maxLines, Math.floor((height + 0.5) / lineHeight));
  const isSaid = height === undefined && maxLines === limits.lines;
  if (!isSaid && text.lines < Number.POSITIVE_INFINITY) {
    element.style.setProperty('--lines', String(Math.max(1, text.lines)));
  }
}

function isTooLong({ element, lines }: FittedText): boolean {
  if (lines < 1 || element.scrollWidth > element.clientWidth) return true;
  // Letters may reach a little below their line.
  return lines < Number.POSITIVE_INFINITY && element.scrollHeight > element.clientHeight * (1 + 0.5 / lines);
}

/** Looks for the largest multiple of the text's step at which it fits. */
class FontSizeSearch {
  private readonly space: number;
  /** How wide each place is in which the text stands, as long as that has its full size. */
  private readonly around: readonly (readonly [place: HTMLElement, width: number])[];
  private readonly smallest: number;
  /** Line height by font size. */
  private readonly lineHeight: number;
  /** The pixels of a letter that is one pixel high where nobody has set another letter size. */
  private readonly pixel: number;
  private low: number;
  private high: number;

  constructor(readonly text: FittedText) {
    const { element, limits, height = Number.POSITIVE_INFINITY } = text;
    const { fontSize, lineHeight } = getComputedStyle(element);
    const { minFontSize, step, scale } = limits;
    const size = Number.parseFloat(fontSize);
    const letters = fontScaleRelativeToPhone(element);
    this.space = element.clientWidth;
    this.around = findAncestors(element).map((place) => [place, place.offsetWidth]);
    this.pixel = phoneFontScale() * letters * scale;
    this.smallest =
      typeof minFontSize === 'number'
        ? minFontSize
        : (Number.parseFloat(readCssTokenValue(element, minFontSize)) * 16) / letters;
    this.lineHeight = Number.parseFloat(lineHeight) / size;
    this.low = Math.ceil(this.smallest / step);
    // A single line grows with its letters, so its size can be told at once.
    const share = limits.lines === 1 ? Math.min(1, this.space / element.scrollWidth) : 1;
    this.high = Math.floor(Math.min(share * size, height / this.lineHeight) / this.pixel / step);
  }

  get hasSizesToTry(): boolean {
    return this.low <= this.high;
  }

  applyNextSize(): void {
    this.setFontSize(this.nextSizeInSteps * this.text.limits.step);
  }

  narrowSearchByFit(): void {
    if (isTooLong(this.text)) this.high = this.nextSizeInSteps - 1;
    else this.low = this.nextSizeInSteps + 1;
  }

  applyLargestFittingSize(): void {
    this.setFontSize(Math.max(this.smallest, this.high * this.text.limits.step));
  }

  /** The first place that has not become narrower with the text is the one that gives it its room. */
  refitWhenSpaceChanges(): void {
    if (this.text.element.clientWidth >= this.space) return;
    const room = this.around.find(([place, width]) => width > 0 && place.offsetWidth === width);
    if (room) watchSpace(room[0], this.text);
  }

  private get nextSizeInSteps(): number {
    return this.text.limits.lines === 1 ? this.high : Math.ceil((this.low + this.high) / 2);
  }

  private setFontSize(fontSize: number): void {
    const { element, limits } = this.text;
    element.style.fontSize = toTextScaledLength(fontSize * limits.scale);
    element.style.lineHeight = String(this.lineHeight);
    limitLines(this.text, fontSize * this.pixel * this.lineHeight);
  }
}

/** Texts whose boxes are no wider than their letters, and that share a room. */
interface SharedSpace {
  readonly texts: Set<FittedText>;
  readonly observer: ResizeObserver;
}

const sharedSpaces = new Map<HTMLElement, SharedSpace>();

function findAncestors({ parentElement: parent }: HTMLElement): HTMLElement[] {
  return parent ? [parent, ...findAncestors(parent)] : [];
}

function watchSpace(place: HTMLElement, text: FittedText): void {
  const room = sharedSpaces.get(place) ?? createSharedSpace(place, text.limits.isHeightLimited);
  room.texts.add(text);
  text.stopWatchingSpace = () => {
    text.stopWatchingSpace = undefined;
    room.texts.delete(text);
    if (room.texts.size > 0) return;
    room.observer.disconnect();
    sharedSpaces.delete(place);
  };
}

/**
 * Whenever the place or anything in it gets another width, all its texts are fitted anew, and together: one after the other,
 * each would change the room of the next, and it might never end.
 */
function createSharedSpace(place: HTMLElement, isHeightLimited: boolean): SharedSpace {
  const inside = () => [place, ...place.children] as HTMLElement[];
  const size = () => [isHeightLimited && place.offsetHeight, ...inside().map(({ offsetWidth }) => offsetWidth)].join();
  const settled = size();
  const texts = new Set<FittedText>();
  const observer = new ResizeObserver(() => {
    if (size() === settled) return;
    for (const text of texts) pendingTexts.add(text);
    requestAnimationFrame(requestFit);
  });
  for (const element of inside()) observer.observe(element);
  const room = { texts, observer };
  sharedSpaces.set(place, room);
  return room;
}
