import { PageView } from '../src/engine/pages/PageView';
import { productRows } from './documents';
import { drawPage, loadAll, newScope, pageText, show } from './measure';

const cards = productRows(1000);

/** The same cards in all places where pages can have a long list. */
const bodies: Readonly<Record<string, readonly unknown[]>> = {
  scroll: cards,
  'scroll-column': [{ type: 'column', parameters: { children: cards } }],
  'scroll-list': [{ type: 'listView', parameters: { children: cards } }],
};

export const lists = Object.keys(bodies);

/** Fills the screen with a list, or with its HTML alone. */
export async function showList(name: string, isPlain: boolean): Promise<void> {
  const body = bodies[name] ?? [];
  await loadAll();
  if (isPlain) document.body.appendChild(document.createElement('div')).innerHTML = drawPage(pageText(body)).html;
  else show(<PageView document={{ type: 'page', body }} scope={newScope()} />);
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
