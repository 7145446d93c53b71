import { findScrollParent } from '../../engine/nodes/scroller';
import { combineCleanups } from '../../engine/state/listeners';
import { observeSize } from '../../platform/observeSize';

interface HeaderBehavior {
  readonly pinned: boolean;
  readonly floating: boolean;
  readonly snap: boolean;
}

/** Adds what CSS can't do to a collapsing header. Returns a function that ends it. */
export function controlCollapsingHeader(
  container: HTMLElement,
  { pinned, floating, snap }: HeaderBehavior,
): () => void {
  const head = container.querySelector('header');
  const scroller = findScrollParent(container);
  if (!head || !scroller) return () => {};
  const ends = [keepContentBelowHeader(container, head, pinned ? scroller : undefined)];
  if (floating) ends.push(showHeaderOnScrollUp(container, head, scroller, snap));
  return combineCleanups(ends);
}

/**
 * Measures the header, as large text can make it higher than the document says. When the page scrolls to an element,
 * that element then doesn't end up behind the header.
 */
function keepContentBelowHeader(
  container: HTMLElement,
  head: HTMLElement,
  scroller: HTMLElement | undefined,
): () => void {
  const parts = [...head.children].filter((part) => getComputedStyle(part).position !== 'absolute') as HTMLElement[];
  const measure = () => {
    const least = parts.reduce((sum, part) => sum + part.offsetHeight, 0);
    container.style.setProperty('--least', `${least}px`);
    if (!scroller) return;
    const hidden = Number.parseFloat(getComputedStyle(head).top);
    scroller.style.scrollPaddingTop = `${head.offsetHeight + hidden}px`;
  };
  // Pages that don't start at their top need the height immediately.
  measure();
  const end = observeSize(parts, measure);
  return () => {
    end();
    if (scroller) scroller.style.scrollPaddingTop = '';
  };
}

/**
 * Brings the header back when the shopper scrolls up. The header is a sticky element. Each time the scroll direction
 * changes, it gets another position in the page: just above the screen when the shopper starts to scroll up, and where
 * it is when the shopper starts to scroll down. The browser then moves it together with the page.
 */
function showHeaderOnScrollUp(
  container: HTMLElement,
  head: HTMLElement,
  scroller: HTMLElement,
  snap: boolean,
): () => void {
  let before = scroller.scrollTop;
  let isDown = true;
  let place = 0;
  // The header is moved 16 pixels further, so that its shadow is also hidden.
  const lowest = () => Number.parseFloat(getComputedStyle(head).top) || -head.offsetHeight - 16;
  const shownAt = (scroll: number) => Math.min(0, Math.max(lowest(), place - scroll));
  const put = (next: number) => {
    place = Math.max(0, next);
    container.style.setProperty('--place', `${place}px`);
  };
  const onScroll = () => {
    const now = scroller.scrollTop;
    if (now !== before && now > before !== isDown) {
      isDown = now > before;
      put(before + shownAt(before));
    }
    before = now;
  };
  const onScrollEnd = () => {
    const shown = shownAt(before);
    if (shown === 0 || shown === lowest() || before < head.offsetHeight) return;
    const next = isDown ? lowest() : 0;
    put(before + next);
    head.animate({ translate: [`0 ${shown - next}px`, '0 0'] }, { duration: 200, easing: 'ease-out' });
  };
  const end = observeSize([scroller], () => container.style.setProperty('--port', `${scroller.clientHeight}px`));
  scroller.addEventListener('scroll', onScroll, { passive: true });
  if (snap) scroller.addEventListener('scrollend', onScrollEnd);
  return () => {
    end();
    scroller.removeEventListener('scroll', onScroll);
    scroller.removeEventListener('scrollend', onScrollEnd);
    put(0);
  };
}
