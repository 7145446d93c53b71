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
  // Set the scroll padding at once: if the page opens scrolled down, the first call by `observeSize` comes too late.
  measure();
  const stopObserving = observeSize(parts, measure);
  return () => {
    stopObserving();
    if (scroller) scroller.style.scrollPaddingTop = '';
  };
}

/** Brings the header back when the shopper scrolls up. Returns a function that removes all listeners. */
function showHeaderOnScrollUp(
  container: HTMLElement,
  header: HTMLElement,
  scroller: HTMLElement,
  snap: boolean,
): () => void {
  const floatingHeader = new FloatingHeader(container, header, scroller);
  const stopObserving = observeSize([scroller], () =>
    container.style.setProperty('--port', `${scroller.clientHeight}px`),
  );
  scroller.addEventListener('scroll', floatingHeader.handleScroll, { passive: true });
  if (snap) scroller.addEventListener('scrollend', floatingHeader.snap);
  return () => {
    stopObserving();
    scroller.removeEventListener('scroll', floatingHeader.handleScroll);
    scroller.removeEventListener('scrollend', floatingHeader.snap);
    floatingHeader.moveToPositionInContent(0);
  };
}

/**
 * A header that slides out when the shopper scrolls down, and slides in when they scroll up. The header is part of the
 * page's content, so the browser scrolls it along. The header is only moved when the scroll direction changes. When the
 * shopper starts to scroll up, the header is placed just above the visible area. When they start to scroll down, the
 * header is fixed to the place in the content where it is at that moment.
 */
class FloatingHeader {
  private lastScrollTop: number;
  private isScrollingDown = true;
  /** The position of the header in the page, in pixels from the beginning of the page. */
  private position = 0;

  constructor(
    private readonly container: HTMLElement,
    private readonly header: HTMLElement,
    private readonly scroller: HTMLElement,
  ) {
    this.lastScrollTop = scroller.scrollTop;
  }

  readonly handleScroll = (): void => {
    const { scrollTop } = this.scroller;
    if (scrollTop === this.lastScrollTop) return;
    const wasScrollingDown = this.isScrollingDown;
    this.isScrollingDown = scrollTop > this.lastScrollTop;
    if (this.isScrollingDown !== wasScrollingDown)
      this.moveToPositionInContent(this.lastScrollTop + this.topInVisibleArea);
    this.lastScrollTop = scrollTop;
  };

  /** Completes the movement of a header that is only partly visible. */
  readonly snap = (): void => {
    const { topInVisibleArea, topWhenHidden, lastScrollTop, header } = this;
    const isPartlyVisible = topInVisibleArea !== 0 && topInVisibleArea !== topWhenHidden;
    const isAtTopOfPage = lastScrollTop < header.offsetHeight;
    if (!isPartlyVisible || isAtTopOfPage) return;
    const nextOffset = this.isScrollingDown ? topWhenHidden : 0;
    this.moveToPositionInContent(lastScrollTop + nextOffset);
    header.animate(
      { translate: [`0 ${topInVisibleArea - nextOffset}px`, '0 0'] },
      { duration: 200, easing: 'ease-out' },
    );
  };

  moveToPositionInContent(position: number): void {
    this.position = Math.max(0, position);
    this.container.style.setProperty('--place', `${this.position}px`);
  }

  /** How far the header is moved up, as a negative number of pixels. At 0, the header is completely visible. */
  private get topInVisibleArea(): number {
    return Math.min(0, Math.max(this.topWhenHidden, this.position - this.lastScrollTop));
  }

  /** The offset that hides the header completely: its height plus 16 pixels, so that its shadow is hidden, too. */
  private get topWhenHidden(): number {
    return Number.parseFloat(getComputedStyle(this.header).top) || -this.header.offsetHeight - 16;
  }
}
