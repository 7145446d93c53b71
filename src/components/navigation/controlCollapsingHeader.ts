import { findScrollParent } from '../../engine/nodes/scroller';
import { combineCleanups } from '../../engine/state/listeners';
import { observeSize } from '../../platform/observeSize';

interface HeaderBehavior {
  readonly pinned: boolean;
  readonly floating: boolean;
  readonly snap: boolean;
}

/**
 * Does what CSS can't do for a collapsing header: measures the header, and shows it again when the shopper scrolls up.
 * Returns a function that removes all listeners.
 */
export function controlCollapsingHeader(
  container: HTMLElement,
  { pinned, floating, snap }: HeaderBehavior,
): () => void {
  const header = container.querySelector('header');
  const scroller = findScrollParent(container);
  if (!header || !scroller) return () => {};
  const cleanups = [keepContentBelowHeader(container, header, pinned ? scroller : undefined)];
  if (floating) cleanups.push(showHeaderOnScrollUp(container, header, scroller, snap));
  return combineCleanups(cleanups);
}

/**
 * Measures the header, because large text can make it higher than the document says. The page needs to know the height
 * when it scrolls to an element, so that the header doesn't cover the element.
 */
function keepContentBelowHeader(
  container: HTMLElement,
  header: HTMLElement,
  scroller: HTMLElement | undefined,
): () => void {
  const parts = [...header.children].filter((part) => getComputedStyle(part).position !== 'absolute') as HTMLElement[];
  const measure = () => {
    const minHeight = parts.reduce((sum, part) => sum + part.offsetHeight, 0);
    container.style.setProperty('--least', `${minHeight}px`);
    if (!scroller) return;
    const hiddenOffset = Number.parseFloat(getComputedStyle(header).top);
    scroller.style.scrollPaddingTop = `${header.offsetHeight + hiddenOffset}px`;
  };
  // A page that opens scrolled down needs the scroll padding now, before the size is first observed.
  measure();
  const stopObserving = observeSize(parts, measure);
  return () => {
    stopObserving();
    if (scroller) scroller.style.scrollPaddingTop = '';
  };
}

/**
 * Brings the header back when the shopper scrolls up. The header is a sticky element, which the browser moves together
 * with the page. Whenever the scroll direction changes, the header gets a new position in the page. On the way up, this
 * position is just above the screen, so that the header slides in. On the way down, it is where the header is now, so
 * that the header slides out.
 */
function showHeaderOnScrollUp(
  container: HTMLElement,
  header: HTMLElement,
  scroller: HTMLElement,
  snap: boolean,
): () => void {
  let lastScrollTop = scroller.scrollTop;
  let isScrollingDown = true;
  /** Where the header stands in the page, in pixels from the beginning of the page. */
  let position = 0;
  // An offset is the distance of the header from the top of the screen. At 0, the header is completely visible. A
  // hidden header is 16 pixels further up than its height, so that its shadow is hidden, too.
  const hiddenOffset = () => Number.parseFloat(getComputedStyle(header).top) || -header.offsetHeight - 16;
  const offsetAt = (scroll: number) => Math.min(0, Math.max(hiddenOffset(), position - scroll));
  const setPosition = (next: number) => {
    position = Math.max(0, next);
    container.style.setProperty('--place', `${position}px`);
  };
  const repositionIfDirectionChanged = () => {
    const { scrollTop } = scroller;
    if (scrollTop === lastScrollTop) return;
    const wasScrollingDown = isScrollingDown;
    isScrollingDown = scrollTop > lastScrollTop;
    if (isScrollingDown !== wasScrollingDown) setPosition(lastScrollTop + offsetAt(lastScrollTop));
    lastScrollTop = scrollTop;
  };
  /** Completes the movement of a header that is only partly visible. */
  const showOrHideCompletely = () => {
    const offset = offsetAt(lastScrollTop);
    if (offset === 0 || offset === hiddenOffset() || lastScrollTop < header.offsetHeight) return;
    const nextOffset = isScrollingDown ? hiddenOffset() : 0;
    setPosition(lastScrollTop + nextOffset);
    header.animate({ translate: [`0 ${offset - nextOffset}px`, '0 0'] }, { duration: 200, easing: 'ease-out' });
  };
  const stopObserving = observeSize([scroller], () =>
    container.style.setProperty('--port', `${scroller.clientHeight}px`),
  );
  scroller.addEventListener('scroll', repositionIfDirectionChanged, { passive: true });
  if (snap) scroller.addEventListener('scrollend', showOrHideCompletely);
  return () => {
    stopObserving();
    scroller.removeEventListener('scroll', repositionIfDirectionChanged);
    scroller.removeEventListener('scrollend', showOrHideCompletely);
    setPosition(0);
  };
}
