import { StandalonePage } from '../src/engine/pages/testing';
import { productRows } from './documents';
import { createPageJson, createScope, loadAllComponents, measurePageDrawing, render } from './measure';

const cards = productRows(1000);

/** Fills the screen with a list, or with its HTML alone. */
export async function showList(asPlainHtml: boolean): Promise<void> {
  await loadAllComponents();
  if (asPlainHtml)
    document.body.appendChild(document.createElement('div')).innerHTML = measurePageDrawing(createPageJson(cards)).html;
  else render(<StandalonePage document={{ type: 'page', body: cards }} scope={createScope()} />);
}

/** Throws it to its end, three cards with each frame, and tells how long that takes. */
export async function measureScrollToEnd(): Promise<number> {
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
