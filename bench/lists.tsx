import { LonelyPage } from '../src/engine/pages/testing';
import { productRows } from './documents';
import { drawPage, loadAll, newScope, pageText, show } from './measure';

const cards = productRows(1000);

/** Fills the screen with a list, or with its HTML alone. */
export async function showList(isPlain: boolean): Promise<void> {
  await loadAll();
  if (isPlain) document.body.appendChild(document.createElement('div')).innerHTML = drawPage(pageText(cards)).html;
  else show(<LonelyPage document={{ type: 'page', body: cards }} scope={newScope()} />);
}

/** Throws it to its end, three cards with each frame, and tells how long that takes. */
export async function fling(): Promise<number> {
  const scroller = document.querySelector('main') as HTMLElement;
  const isThere = () => scroller.querySelector(`[data-testid="${cards.at(-1)?.key}"]`) !== null;
  const isAtEnd = () => scroller.scrollTop + scroller.clientHeight > scroller.scrollHeight - 2;
  const start = performance.now();
  while (!isAtEnd() || !isThere()) {
    scroller.scrollTop += 360;
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}
