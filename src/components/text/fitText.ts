import { letterScale, letterSize, lettersAt } from '../../design/letterSize';
import { tokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';
import { followRest } from '../../engine/nodes/RestingRows';
import { isRightToLeft } from '../../platform/isRightToLeft';

interface Bounds {
  /** How many lines the text may have; 0 for any number. */
  readonly lines: number;
  /** The place may be too low for that many. */
  readonly isHeightLimited: boolean;
  /** The size below which the text is cut rather than shrunk: a token, or pixels. */
  readonly smallest: FontSizeToken | number;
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
export function fitText(element: HTMLElement, bounds: Bounds): () => void {
  const text = { element, bounds, lines: bounds.lines || Number.POSITIVE_INFINITY };
  observer ??= observeTexts();
  texts.set(element, text);
  observer.observe(element);
  askForTurn();
  return () => {
    texts.delete(element);
    waiting.delete(text);
    observer?.unobserve(element);
    restore(element);
  };
}

interface FittedText {
  readonly element: HTMLElement;
  readonly bounds: Bounds;
  /** How many lines it may have at its present size. */
  lines: number;
  /** The height that its place offers, if that has an end. */
  room?: number | undefined;
  /** Its width, and where that counts its height. */
  size?: string | undefined;
  /** Its box is no wider than its letters and tells nothing of its space; to follow it might never end. */
  hugged?: boolean;
}

const texts = new Map<Element, FittedText>();
const waiting = new Set<FittedText>();
let observer: ResizeObserver | undefined;

/**
 * An empty line as wide as the page and as high as its letters, high up in the document. When the browser reports it
 * together with the texts, it takes whatever changes its size below as part of the same frame.
 */
let ruler: HTMLElement;
let rulerSize: string | undefined;
let turnAsked = false;

function observeTexts(): ResizeObserver {
  ruler = document.createElement('div');
  ruler.style.cssText = 'position: fixed; inset: 0 0 auto; height: 1rem; visibility: hidden';
  document.documentElement.append(ruler);
  document.fonts.addEventListener('loadingdone', startOver);
  followRest((rows, areResting) => {
    for (const element of rows.querySelectorAll('*')) {
      if (!texts.has(element)) continue;
      if (areResting) observer?.unobserve(element);
      else observer?.observe(element);
    }
  });
  return new ResizeObserver(review);
}

function startOver(): void {
  for (const text of texts.values()) {
    text.size = undefined;
    text.hugged = false;
    observer?.unobserve(text.element);
    observer?.observe(text.element);
  }
  askForTurn();
}

function askForTurn(): void {
  if (turnAsked) return;
  turnAsked = true;
  observer?.unobserve(ruler);
  observer?.observe(ruler);
}

function review(entries: readonly ResizeObserverEntry[]): void {
  let isTurn = false;
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (text) {
      const size = `${contentRect.width} ${text.bounds.isHeightLimited ? contentRect.height : ''}`;
      if (text.size !== size && !text.hugged) waiting.add(text);
      text.size = size;
    } else if (target === ruler) {
      isTurn = true;
      const size = `${contentRect.width} ${contentRect.height}`;
      if (rulerSize !== undefined && rulerSize !== size) requestAnimationFrame(startOver);
      rulerSize = size;
    }
  }
  if (isTurn) {
    turnAsked = false;
    fitAll([...waiting]);
    waiting.clear();
  } else if (waiting.size > 0) {
    requestAnimationFrame(askForTurn);
  }
}

function fitAll(candidates: readonly FittedText[]): void {
  for (const { element } of candidates) restore(element);
  measureRooms(candidates.filter(({ bounds }) => bounds.isHeightLimited));
  const searches = candidates.filter(isTooLong).map((text) => new SizeSearch(text));
  for (let open = searches.filter(isOpen); open.length > 0; open = open.filter(isOpen)) {
    for (const search of open) search.tryNext();
    for (const search of open) search.judge();
  }
  for (const search of searches) search.settle();
  const cut = searches.filter(({ text }) => isTooLong(text));
  for (const { text, space } of searches) text.hugged = text.element.clientWidth < space;
  const losses = cut.map(({ text }) => {
    if (text.lines === Number.POSITIVE_INFINITY) return 'words';
    return isRightToLeft(text.element) ? 'left' : 'right';
  });
  cut.forEach(({ text }, index) => {
    text.element.dataset.cut = losses[index];
  });
  const lines = cut.filter(({ text }) => text.bounds.lines === 1).map(({ text }) => text.element);
  shrinkWords(lines.filter((line) => getComputedStyle(line).whiteSpace === 'normal'));
}

/** A label that goes on in another line when it is cut gets as small as its longest word needs. */
function shrinkWords(labels: readonly HTMLElement[]): void {
  const shares = labels.map((label) => label.clientWidth / label.scrollWidth);
  labels.forEach(({ style }, index) => {
    const share = shares[index] ?? 1;
    if (share < 1) style.fontSize = `calc(${style.fontSize} * ${share})`;
  });
}

function isOpen(search: SizeSearch): boolean {
  return search.isOpen;
}

/** Back to the size that the text would like to have. */
function restore(element: HTMLElement): void {
  if (!element.style.length) return;
  element.removeAttribute('style');
  delete element.dataset.cut;
}

/** For a moment the texts are as high as their places let them be. */
function measureRooms(texts: readonly FittedText[]): void {
  for (const { element } of texts) element.dataset.measured = '';
  const lineHeights = texts.map((text) => {
    const style = getComputedStyle(text.element);
    const padding = Number.parseFloat(style.paddingTop) + Number.parseFloat(style.paddingBottom);
    const isEndless = style.getPropertyValue('--fill-height') === 'auto';
    text.room = isEndless ? undefined : text.element.clientHeight - padding;
    return Number.parseFloat(style.lineHeight);
  });
  for (const { element } of texts) delete element.dataset.measured;
  texts.forEach((text, index) => {
    limitLines(text, lineHeights[index] ?? 0);
  });
}

/** In a low place the height of its lines decides how many a text may have. */
function limitLines(text: FittedText, lineHeight: number): void {
  text.lines = text.bounds.lines || Number.POSITIVE_INFINITY;
  if (text.room === undefined) return;
  // The browser tells heights in whole pixels.
  const fitting = Math.floor((text.room + 0.5) / lineHeight);
  text.lines = Math.min(text.lines, fitting);
  text.element.style.setProperty('--lines', String(Math.max(1, text.lines)));
}

function isTooLong({ element, lines }: FittedText): boolean {
  if (lines < 1 || element.scrollWidth > element.clientWidth) return true;
  // Letters may reach a little below their line.
  return lines < Number.POSITIVE_INFINITY && element.scrollHeight > element.clientHeight * (1 + 0.5 / lines);
}

/** Looks for the largest multiple of the text's step at which it fits. */
class SizeSearch {
  readonly space: number;
  private readonly smallest: number;
  /** Line height by font size. */
  private readonly lineHeight: number;
  /** The pixels of a letter that is one pixel high where nobody has set another letter size. */
  private readonly pixel: number;
  private low: number;
  private high: number;

  constructor(readonly text: FittedText) {
    const { element, bounds, room = Number.POSITIVE_INFINITY } = text;
    const { fontSize, lineHeight } = getComputedStyle(element);
    const { smallest, step, scale } = bounds;
    const size = Number.parseFloat(fontSize);
    const letters = lettersAt(element);
    this.space = element.clientWidth;
    this.pixel = letterScale() * letters * scale;
    this.smallest =
      typeof smallest === 'number' ? smallest : (Number.parseFloat(tokenValue(element, smallest)) * 16) / letters;
    this.lineHeight = Number.parseFloat(lineHeight) / size;
    this.low = Math.ceil(this.smallest / step);
    // A single line grows with its letters, so its size can be told at once.
    const share = bounds.lines === 1 ? Math.min(1, this.space / element.scrollWidth) : 1;
    this.high = Math.floor(Math.min(share * size, room / this.lineHeight) / this.pixel / step);
  }

  get isOpen(): boolean {
    return this.low <= this.high;
  }

  tryNext(): void {
    this.write(this.next * this.text.bounds.step);
  }

  judge(): void {
    if (isTooLong(this.text)) this.high = this.next - 1;
    else this.low = this.next + 1;
  }

  settle(): void {
    this.write(Math.max(this.smallest, this.high * this.text.bounds.step));
  }

  private get next(): number {
    return this.text.bounds.lines === 1 ? this.high : Math.ceil((this.low + this.high) / 2);
  }

  private write(size: number): void {
    const { element, bounds } = this.text;
    element.style.fontSize = letterSize(size * bounds.scale);
    element.style.lineHeight = String(this.lineHeight);
    limitLines(this.text, size * this.pixel * this.lineHeight);
  }
}
