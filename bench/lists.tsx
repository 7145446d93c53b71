import { PageView } from '../src/engine/pages/PageView';
import { productRows } from './documents';
import { drawPage, loadAll, newScope, pageText, show } from './measure';

const cards = productRows(1000);

/** Fills the screen with a list, or with its HTML alone. */
export async function showList(isPlain: boolean): Promise<void> {
  await loadAll();
  if (isPlain) document.body.appendChild(document.createElement('div')).innerHTML = drawPage(pageText(cards)).html;
  else show(<PageView document={{ type: 'page', body: cards }} scope={newScope()} />);
}

/** Throws the list: each frame brings another card, which is as fast as phones let a finger throw. */
export function fling(frames: number): Promise<void> {
  const scroller = document.querySelector('main') as HTMLElement;
  const [first, second] = cards.map(({ key }) => scroller.querySelector(`[data-testid="${key}"]`) as Element);
  const step = (second?.getBoundingClientRect().top ?? 0) - (first?.getBoundingClientRect().top ?? 0);
  let left = frames;
  return new Promise((resolve) => {
    const next = () => {
      if (left-- === 0) return resolve();
      scroller.scrollTop += step;
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
  });
}

/** Throws it to its end, three cards with each frame. The result is how many frames that takes. */
export async function flingThrough(): Promise<number> {
  const scroller = document.querySelector('main') as HTMLElement;
  const isThere = () => scroller.querySelector(`[data-testid="${cards.at(-1)?.key}"]`) !== null;
  const isAtEnd = () => scroller.scrollTop + scroller.clientHeight > scroller.scrollHeight - 2;
  for (let frames = 0; ; frames++) {
    if (isAtEnd() && isThere()) return frames;
    scroller.scrollTop += 360;
    await new Promise(requestAnimationFrame);
  }
}
