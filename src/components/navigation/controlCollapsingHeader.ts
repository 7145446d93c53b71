import { findScrollParent } from '../../engine/nodes/scroller';
import { combineCleanups } from '../../engine/state/listeners';
import { observeSize } from '../../platform/observeSize';

interface HeaderBehavior {
  readonly pinned: boolean;
  readonly floating: boolean;
  readonly snap: boolean;
}

/** Does for a head what style sheets can't. The result ends that. */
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

/** Large letters may need more height than the document gives. What is scrolled to must not end up behind the head. */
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
  // At once, for pages that start further down.
  measure();
  const end = observeSize(parts, measure);
  return () => {
    end();
    if (scroller) scroller.style.scrollPaddingTop = '';
  };
}

/**
 * A head sticks below the place where it stands and above the edge of the screen. Each time that the shopper turns back
 * it gets another place: just out of sight for those who scroll up, and where it is for those who scroll down. In between
 * the browser moves it with the page.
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
  // Its shadow goes, too.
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
