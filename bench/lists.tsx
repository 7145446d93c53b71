import { PageView } from '../src/engine/pages/PageView';
import { productRows } from './documents';
import { appearing, newScope, show } from './measure';

const cards = productRows(1000);

/** The same cards in all places where pages can have a long list. */
const bodies: Readonly<Record<string, readonly unknown[]>> = {
  scroll: cards,
  'scroll-column': [{ type: 'column', parameters: { children: cards } }],
};

export const lists = Object.keys(bodies);

/** Fills the screen with a list, or with its HTML alone. */
export async function showList(name: string, isPlain: boolean): Promise<void> {
  const { element, remove } = show(<PageView document={{ type: 'page', body: bodies[name] }} scope={newScope()} />);
  await appearing(element, `[data-testid="${cards.at(-1)?.key}"]`);
  if (!isPlain) return;
  const html = element.innerHTML;
  remove();
  document.body.appendChild(document.createElement('div')).innerHTML = html;
}

/** Throws the list: each frame brings another card, which is as fast as phones let a finger throw. */
export function fling(frames: number): Promise<void> {
  const scroller = document.querySelector('main') as HTMLElement;
  const step = scroller.scrollHeight / cards.length;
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
