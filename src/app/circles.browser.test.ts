import { expect, test } from 'vitest';
import { startApp } from './testing';

const words = { type: 'text', parameters: { text: 'Fresh beer' } };
const page = (action: object) => ({ render: [{ type: 'page', body: [words] }], action });
const to = (action: string) => [{ action, type: 'navigation' }];

test.each<[what: string, home: object, cart: object]>([
  ['go back to whoever leads to them', page({ goTo: '/cart' }), page({ refreshPreviousPage: true })],
  ['open again when they close', page({ goTo: '/cart' }), page({ closePage: true, onPageClosed: to('/cart') })],
  ['open when one is seen', page({ goTo: '/cart', onPageResumed: to('/cart') }), page({ closePage: true })],
  ['have nothing to show', { action: { goTo: '/cart' } }, { action: { goTo: '/home' } }],
])('pages that %s come to rest', async (_, home, cart) => {
  const answers = { '/home': home, '/home?reload=true': home, '/cart': cart };
  const app = await startApp(
    '/home',
    Object.fromEntries(Object.entries(answers).map(([path, answer]) => [path, () => Response.json(answer)])),
  );
  const circle = new Error('Pages lead to each other in a circle.');
  await expect.poll(() => app.reported, { timeout: 10_000 }).toHaveBeenCalledWith(circle);
  await expect.poll(() => app.pages.top?.content.page).toBeDefined();
  app.close();
});
