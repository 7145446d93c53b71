import { subscribeToRowRendering } from '../../engine/nodes/RowsRenderedNearScreen';
import { type FittedText, fitTexts, type TextLimits, undoFitting } from './fitTexts';

/**
 * Shrinks a text until it fits into its space, and again whenever that space changes. Returns a function that restores
 * the text and stops observing its space.
 *
 * All texts of the app are fitted together, after the layout and before the browser paints. Texts that are far off the
 * screen are fitted when they come nearer.
 */
export function shrinkTextToFit(element: HTMLElement, limits: TextLimits): () => void {
  const text: ObservedText = { element, limits, maxLines: limits.maxLines, lineHeight: 0 };
  observers ??= startObserving();
  texts.set(element, text);
  observers.textObserver.observe(element);
  requestFit();
  return () => {
    texts.delete(element);
    pendingTexts.delete(text);
    observers?.textObserver.unobserve(element);
    stopObservingSpace(text);
    undoFitting(text);
  };
}

interface ObservedText extends FittedText {
  /** The last size of the element that was observed: its width and, if the height is limited, its height. */
  size?: string | undefined;
  /**
   * Only set if the element is just as wide as its shrunk text. Such an element doesn't grow when there is more space,
   * so the space around it is observed instead.
   */
  space?: SharedSpace | undefined;
}

/**
 * An element whose width is shared by the shrunk texts inside it. None of these texts has a width of its own, so they
 * are fitted together.
 */
interface SharedSpace {
  readonly element: HTMLElement;
  readonly texts: Set<ObservedText>;
  readonly observer: ResizeObserver;
}

const texts = new Map<Element, ObservedText>();
/** The texts whose space has changed since they were fitted. */
const pendingTexts = new Set<ObservedText>();

interface Observers {
  readonly textObserver: ResizeObserver;
  /**
   * An invisible line near the root of the document. Texts are fitted when the `rulerObserver` reports this line.
   *
   * Fitting a text can resize other texts, which must then be fitted before the browser paints, too. But after a
   * ResizeObserver has reported an element, the browser only reports more deeply nested elements in the same frame. All
   * texts are nested more deeply than this line, so they can still be reported after it.
   */
  readonly ruler: HTMLElement;
  readonly rulerObserver: ResizeObserver;
}

/** Created together with the first text that may have to shrink. */
let observers: Observers | undefined;
let rulerSize: string | undefined;
let isFitRequested = false;

function startObserving(): Observers {
  // The width of a text changes when its font loads. Each font is handled when it arrives, without waiting for the
  // others.
  for (const font of document.fonts) void font.loaded.then(refitAllTexts, () => {});
  subscribeToRowRendering(updateTextsInRows);
  // The browser calls observers in the order in which they were created, so all texts are reported before the `ruler`.
  const textObserver = new ResizeObserver(handleTextResizes);
  const rulerObserver = new ResizeObserver(handleRulerReport);
  return { textObserver, ruler: appendRuler(), rulerObserver };
}

function appendRuler(): HTMLElement {
  const line = document.createElement('div');
  line.style.cssText = 'position: fixed; inset: 0 0 auto; height: 1rem; visibility: hidden';
  document.documentElement.append(line);
  return line;
}

/**
 * Called when the browser stops laying out some rows of a long list, far from the screen, and when it resumes. Until
 * then, the texts in these rows needn't be observed, because their sizes can't change.
 */
function updateTextsInRows(rows: Element, areFarFromScreen: boolean): void {
  for (const element of rows.querySelectorAll('*')) {
    const text = texts.get(element);
    if (!text) continue;
    if (areFarFromScreen) observers?.textObserver.unobserve(element);
    else observers?.textObserver.observe(element);
    // While the browser doesn't lay out the rows, the space around their texts may change unnoticed. So the known size
    // is forgotten, and the text is fitted again when the browser resumes.
    if (text.space) forgetSize(text);
  }
}

function refitAllTexts(): void {
  for (const text of texts.values()) {
    forgetSize(text);
    observers?.textObserver.unobserve(text.element);
    observers?.textObserver.observe(text.element);
  }
  requestFit();
}

/**
 * Forgets the last known size of the text. The next reported size then counts as a change, even if it is the same, and
 * the text is fitted again.
 */
function forgetSize(text: ObservedText): void {
  text.size = undefined;
  stopObservingSpace(text);
}

/**
 * Requests that the pending texts are fitted in the current frame. A ResizeObserver reports each element that it begins
 * to observe, so observing the `ruler` again leads to a call of `handleRulerReport`.
 */
function requestFit(): void {
  if (isFitRequested || !observers) return;
  isFitRequested = true;
  const { ruler, rulerObserver } = observers;
  rulerObserver.unobserve(ruler);
  rulerObserver.observe(ruler);
}

function handleTextResizes(entries: readonly ResizeObserverEntry[]): void {
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (!text) continue;
    const size = `${contentRect.width} ${text.limits.isHeightLimited ? contentRect.height : ''}`;
    // A text with an observed `space` only changes its own size when it is fitted. The text is fitted again when the
    // `space` changes.
    if (text.size !== size && !text.space) pendingTexts.add(text);
    text.size = size;
  }
  // The texts are fitted when the browser reports the `ruler`. If this report hasn't been requested yet, it is too late
  // for this frame: after the texts, the browser reports no elements that are further up in the document.
  if (pendingTexts.size > 0 && !isFitRequested) requestAnimationFrame(requestFit);
}

function handleRulerReport([entry]: readonly ResizeObserverEntry[]): void {
  // The `ruler` is as wide as the page, and its height follows the text size that the shopper has set on the phone.
  const size = `${entry?.contentRect.width} ${entry?.contentRect.height}`;
  const hasPageChanged = rulerSize !== undefined && rulerSize !== size;
  if (hasPageChanged) requestAnimationFrame(refitAllTexts);
  rulerSize = size;
  isFitRequested = false;
  fitPendingTexts();
}

function fitPendingTexts(): void {
  const resizedTexts = [...pendingTexts];
  for (const text of resizedTexts) stopObservingSpace(text);
  fitTexts(resizedTexts);
  for (const text of resizedTexts) if (text.limitingAncestor) refitWhenResized(text, text.limitingAncestor);
  pendingTexts.clear();
}

const sharedSpaces = new Map<HTMLElement, SharedSpace>();

/** Fits the text again when the given ancestor is resized. Texts with the same ancestor share an observer. */
function refitWhenResized(text: ObservedText, ancestor: HTMLElement): void {
  text.space = sharedSpaces.get(ancestor) ?? createSharedSpace(ancestor, text.limits.isHeightLimited);
  text.space.texts.add(text);
  sharedSpaces.set(ancestor, text.space);
}

/**
 * Call this before a text is fitted again or removed. Texts in the same space share an observer, which stops when the
 * last of them is gone.
 */
function stopObservingSpace(text: ObservedText): void {
  const { space } = text;
  if (!space) return;
  text.space = undefined;
  space.texts.delete(text);
  if (space.texts.size > 0) return;
  space.observer.disconnect();
  sharedSpaces.delete(space.element);
}

/**
 * Creates a space whose texts are fitted again when the space is resized. The texts are fitted together: fitting one
 * text changes the space of the next, so fitting them one by one might never end.
 */
function createSharedSpace(element: HTMLElement, isHeightLimited: boolean): SharedSpace {
  const texts = new Set<ObservedText>();
  const refitTexts = () => {
    for (const text of texts) pendingTexts.add(text);
    requestAnimationFrame(requestFit);
  };
  return { element, texts, observer: observeElementAndChildren(element, isHeightLimited, refitTexts) };
}

/** Calls `onResize` when the width of the element or of one of its children differs from the width at the beginning. */
function observeElementAndChildren(element: HTMLElement, includesHeight: boolean, onResize: () => void) {
  const observedElements = () => [element, ...element.children] as HTMLElement[];
  const readSizes = () => {
    const height = includesHeight ? element.offsetHeight : 0;
    return [height, ...observedElements().map(({ offsetWidth }) => offsetWidth)].join();
  };
  const initialSizes = readSizes();
  // A ResizeObserver also reports elements when it begins to observe them, although their sizes haven't changed yet.
  const resizeObserver = new ResizeObserver(() => {
    if (readSizes() !== initialSizes) onResize();
  });
  for (const observed of observedElements()) resizeObserver.observe(observed);
  return resizeObserver;
}
