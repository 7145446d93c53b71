/*
 * Starts the app on pages whose answers lead back to each other by redirects, closing or resuming,
 * and expects the loop to end in a reported error. The top page must still have content
 * afterwards, so stopping with nothing loaded would not pass.
 */
import { expect, test } from 'vitest';
import { startApp } from './testing';

const words = { type: 'text', parameters: { text: 'Fresh beer' } };
const page = (action: object) => ({ render: [{ type: 'page', body: [words] }], action });
const to = (action: string) => [{ action, type: 'navigation' }];

test.each<[what: string, pages: Readonly<Record<string, object>>]>([
  [
    'go back to the page that redirects to them',
    {
      '/home': page({ goTo: '/cart' }),
      '/home?reload=true': page({ goTo: '/cart' }),
      '/cart': page({ refreshPreviousPage: true }),
    },
  ],
  [
    'open again when they close',
    { '/home': page({ goTo: '/cart' }), '/cart': page({ closePage: true, onPageClosed: to('/cart') }) },
  ],
  [
    'open again when another page is shown',
    { '/home': page({ goTo: '/cart', onPageResumed: to('/cart') }), '/cart': page({ closePage: true }) },
  ],
  ['only redirect to each other', { '/home': { action: { goTo: '/cart' } }, '/cart': { action: { goTo: '/home' } } }],
])('the app stops an endless loop of pages that %s', async (_, pages) => {
  // Each path gets a function rather than a finished response, because the loop asks for the same
  // path repeatedly and the body of a `Response` can be read only once.
  const answers = Object.entries(pages).map(([path, answer]) => [path, () => Response.json(answer)]);
  const app = await startApp('/home', Object.fromEntries(answers));
  const circle = new Error('The pages redirect to each other endlessly.');
  await expect.poll(() => app.reported, { timeout: 10_000 }).toHaveBeenCalledWith(circle);
  await expect.poll(() => app.pages.topPage?.content.latestPage).toBeDefined();
  await app.close();
});
