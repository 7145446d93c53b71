import { letterScale, rem } from '../../design/letterSize';
import { tokenValue } from '../../design/ThemeScope';
import type { FontSizeToken } from '../../design/tokens';

interface Bounds {
  /** How many lines the text may have; 0 for any number. */
  readonly lines: number;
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
  const text = { element, bounds };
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
  width?: number | undefined;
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
  return new ResizeObserver(review);
}

function startOver(): void {
  for (const text of texts.values()) {
    text.width = undefined;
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
      if (text.width !== contentRect.width && !text.hugged) waiting.add(text);
      text.width = contentRect.width;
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
  const searches = candidates.filter(isTooLong).map((text) => new SizeSearch(text));
  for (let open = searches.filter(isOpen); open.length > 0; open = open.filter(isOpen)) {
    for (const search of open) search.tryNext();
    for (const search of open) search.judge();
  }
  for (const search of searches) search.settle();
  const cut = searches.filter(({ text }) => isTooLong(text));
  for (const { text, space } of searches) text.hugged = text.element.clientWidth < space;
  for (const { text } of cut) text.element.dataset.cut = '';
}

function isOpen(search: SizeSearch): boolean {
  return search.isOpen;
}

/** Back to the size that the text would like to have. */
function restore(element: HTMLElement): void {
  if (!element.style.fontSize) return;
  element.style.fontSize = '';
  element.style.lineHeight = '';
  delete element.dataset.cut;
}

function isTooLong({ element, bounds: { lines } }: FittedText): boolean {
  const lineHeight = lines ? element.clientHeight / lines : Number.parseFloat(getComputedStyle(element).lineHeight);
  // Letters may reach a little below their line.
  const letters = lineHeight / (lines ? 2 : 5);
  return element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight + letters;
}

/** Looks for the largest multiple of the text's step at which it fits. */
class SizeSearch {
  readonly space: number;
  private readonly smallest: number;
  private readonly lineHeight: string;
  private low: number;
  private high: number;

  constructor(readonly text: FittedText) {
    const { element, bounds } = text;
    const { fontSize, lineHeight } = getComputedStyle(element);
    const { smallest, step, scale } = bounds;
    this.space = element.clientWidth;
    this.smallest = typeof smallest === 'number' ? smallest : Number.parseFloat(tokenValue(element, smallest)) * 16;
    this.lineHeight = String(Number.parseFloat(lineHeight) / Number.parseFloat(fontSize));
    this.low = Math.ceil(this.smallest / step);
    // A single line grows with its letters, so its size can be told at once.
    const share = bounds.lines === 1 ? this.space / element.scrollWidth : 1;
    this.high = Math.floor((share * Number.parseFloat(fontSize)) / letterScale() / scale / step);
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
    element.style.fontSize = rem(size * bounds.scale);
    element.style.lineHeight = this.lineHeight;
  }
}
