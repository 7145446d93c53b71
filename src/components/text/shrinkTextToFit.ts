import { subscribeToRowRenderingPauses } from '../../engine/nodes/RowsRenderedNearScreen';
import { type FittedText, restoreNormalFontSizeAndLines, shrinkThenWrapOrCutTexts, type TextLimits } from './fitTexts';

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
    restoreNormalFontSizeAndLines(text);
  };
}

interface ObservedText extends FittedText {
  /** The last size of the element that was observed: its width and, if the height is limited, its height. */
  size?: string | undefined;
  /**
   * Only set if the width of the element depends on its text. Such an element doesn't grow when more space becomes
   * available, so the space around the element is observed, and not the element itself.
   */
  space?: SharedSpace | undefined;
}

/**
 * An element that contains several texts that shrink to fit. The texts have no fixed widths, so their font sizes must
 * be calculated together.
 */
interface SharedSpace {
  readonly element: HTMLElement;
  readonly texts: Set<ObservedText>;
  readonly observer: ResizeObserver;
}

const texts = new Map<Element, ObservedText>();
/** Texts whose available space has changed since they were last fitted into it. */
const pendingTexts = new Set<ObservedText>();

interface Observers {
  readonly textObserver: ResizeObserver;
  /**
   * An invisible element near the root of the document. Its ResizeObserver callback fits all texts. Fitting one text
   * can resize others, which must be fitted again before the browser paints. After each callback, the browser only
   * reports more deeply nested elements in the same frame. All texts are nested more deeply than this element, so none
   * is missed.
   */
  readonly ruler: HTMLElement;
  readonly rulerObserver: ResizeObserver;
}

/** The observers that all shrinking texts share. Undefined until the first such text appears. */
let observers: Observers | undefined;
let rulerSize: string | undefined;
let isFitRequested = false;

function startObserving(): Observers {
  // The width of a text changes when its font loads, so all texts are fitted again after each font.
  for (const font of document.fonts) void font.loaded.then(refitAllTexts, () => {});
  subscribeToRowRenderingPauses(updateTextsInRows);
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
 * Called when the browser stops or resumes the layout of rows that are far from the screen. While the layout is
 * stopped, the texts in these rows can't change size, so they aren't observed.
 */
function updateTextsInRows(rows: Element, areFarFromScreen: boolean): void {
  for (const element of rows.querySelectorAll('*')) {
    const text = texts.get(element);
    if (!text) continue;
    if (areFarFromScreen) observers?.textObserver.unobserve(element);
    else observers?.textObserver.observe(element);
    // While the browser skips the layout of a row, it doesn't report when the space for a text in the row changes. So
    // forget the measured size: the text is then fitted again at the row's next layout.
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
 * Schedules the fitting of the pending texts, before the browser paints the current frame. A ResizeObserver always
 * reports an element when it starts to observe it, so observing the `ruler` again triggers `handleRulerReport`.
 */
function requestFit(): void {
  if (isFitRequested || !observers) return;
  isFitRequested = true;
  const { ruler, rulerObserver } = observers;
  rulerObserver.unobserve(ruler);
  rulerObserver.observe(ruler);
}

/** Called by the browser when texts were resized. Makes sure that these texts are fitted again. */
function handleTextResizes(entries: readonly ResizeObserverEntry[]): void {
  for (const { target, contentRect } of entries) {
    const text = texts.get(target);
    if (text) updateSize(text, contentRect);
  }
  // Texts are fitted when the browser reports the `ruler`. If this report wasn't requested before the texts were
  // reported, it is too late for the current frame (see `Observers`). So request the report for the next frame.
  if (pendingTexts.size > 0 && !isFitRequested) requestAnimationFrame(requestFit);
}

/** Stores the new size of a text. If the size has changed, the text is added to the pending texts. */
function updateSize(text: ObservedText, { width, height }: DOMRectReadOnly): void {
  const previousSize = text.size;
  text.size = text.limits.isHeightLimited ? `${width} ${height}` : `${width}`;
  // If a text is fitted into an observed element (`space`), ignore size changes of the text itself, because the fitting
  // causes them. The text is fitted again when the size of the observed element changes.
  if (text.size !== previousSize && !text.space) pendingTexts.add(text);
}

/**
 * Called by the browser in two cases: after `requestFit`, to fit the pending texts, and when the `ruler` was resized.
 * The `ruler` is as wide as the page, and its height follows the text size that the shopper has set on the phone. If
 * either changes, all texts must be fitted again.
 */
function handleRulerReport([entry]: readonly ResizeObserverEntry[]): void {
  const previousSize = rulerSize;
  rulerSize = `${entry?.contentRect.width} ${entry?.contentRect.height}`;
  const isResized = previousSize !== undefined && previousSize !== rulerSize;
  if (isResized) requestAnimationFrame(refitAllTexts);
  isFitRequested = false;
  fitPendingTexts();
}

function fitPendingTexts(): void {
  const resizedTexts = [...pendingTexts];
  for (const text of resizedTexts) stopObservingSpace(text);
  shrinkThenWrapOrCutTexts(resizedTexts);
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
 * Creates a group for texts that share the space in `element`. When `element` is resized, all texts of the group are
 * fitted again in one step, because each fit changes the space left for the others. Fitting them one at a time could go
 * on forever.
 */
function createSharedSpace(element: HTMLElement, isHeightLimited: boolean): SharedSpace {
  const texts = new Set<ObservedText>();
  const refitTexts = () => {
    for (const text of texts) pendingTexts.add(text);
    requestAnimationFrame(requestFit);
  };
  return { element, texts, observer: observeElementAndChildren(element, isHeightLimited, refitTexts) };
}

/**
 * Calls `onResize` when the width of the element or of one of its children has changed since this call. If
 * `includesHeight` is true, a change of the element's height counts, too. `onResize` fits the texts again, and replaces
 * this observer with a new one.
 */
function observeElementAndChildren(element: HTMLElement, includesHeight: boolean, onResize: () => void) {
  const observedElements = () => [element, ...element.children] as HTMLElement[];
  const readSizes = () => {
    const height = includesHeight ? element.offsetHeight : 0;
    return [height, ...observedElements().map(({ offsetWidth }) => offsetWidth)].join();
  };
  const initialSizes = readSizes();
  // A ResizeObserver also reports elements when it begins to observe them. These reports are ignored, because the sizes
  // haven't changed yet.
  const resizeObserver = new ResizeObserver(() => {
    if (readSizes() !== initialSizes) onResize();
  });
  for (const observed of observedElements()) resizeObserver.observe(observed);
  return resizeObserver;
}
