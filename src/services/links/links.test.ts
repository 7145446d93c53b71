/*
 * Follows links from outside to where they end up: on a page of the app, in the browser, nowhere,
 * or in storage until they may open. The tests build an app with `appWithLinks`, pass it a link,
 * and read the outcome from the recorded calls of `runOnPage` and `openExternally`. Postponed
 * links are released by calling `openPostponedLinkIfAllowed` directly, by loading a page, or by
 * `openOrPostponeLink` itself once the first page is shown.
 */
import { expect, test, vi } from 'vitest';
import { Route } from '../../network/routes';
import type { JsonMap } from '../../records/codecs';
import { testApp } from '../testing';
import { openOrPostponeLink, openPostponedLinkIfAllowed } from './links';

async function appWithLinks() {
  const app = await testApp();
  const { routes } = app.device.documents;
  // Being private, this page needs an address, or a signed-in shopper with the home page open.
  const orders = Route.read({ path: '/orders', url: 'backend:/orders', isPrivate: true });
  await routes.put(new Map([['/orders', Route.write(orders) as JsonMap]]));
  // The empty prefix must be ignored. Every link starts with an empty text, so `/product?id=cola`
  // would otherwise count as a campaign link without a target and open nothing.
  app.sections.readNowAndRefreshIfOutdated.mockReturnValue({
    launchUrlDenyList: ['ex://shop'],
    deferredDeepLinkList: ['', 'https://go.example/'],
  });
  return app;
}

/**
 * `deepLink` is the source that a link gets if it names none itself.
 */
const opened = (action: string, mediaSource = 'deepLink') => [
  { action, type: 'navigation', parameters: { mediaSource, deeplink: 'true' } },
];

// In the campaign link, `%3F` is decoded to "?", so the target is `/product?id=cola` and the
// source is added with "&". A campaign link that leads nowhere in the app isn't opened in the
// browser either.
test.each<[link: string, page: unknown, outside?: string]>([
  ['/product?id=cola', opened('/product?id=cola')],
  ['https://shop.example/product?id=cola', opened('/product?id=cola')],
  ['ex://shop/product?id=cola', opened('/product?id=cola')],
  ['/product?id=cola&clearStack=true&openPageFinish=action:logout', opened('/product?id=cola')],
  ['/product?mediaSource=mail', opened('/product?mediaSource=mail', 'mail')],
  [
    'https://go.example/1?media_source=mail&deep_link_value=/product%3Fid=cola',
    opened('/product?id=cola&mediaSource=mail', 'mail'),
  ],
  ['https://go.example/1?media_source=mail&af_dp=https://elsewhere.example/', undefined],
  ['https://go.example/1', undefined],
  ['https://elsewhere.example/a', undefined, 'https://elsewhere.example/a'],
  ['action:logout', undefined],
  ['Galvor:popScreen', undefined],
  ['/delete', undefined],
  ['javascript:alert(1)', undefined],
])('opens the link "%s" in the app, outside of it, or not at all', async (link, page, outside) => {
  const app = await appWithLinks();
  await openOrPostponeLink(link, app);
  expect([app.runOnPage.mock.lastCall, app.device.openExternally.mock.lastCall]).toEqual([page, outside && [outside]]);
});

test('a link to a private page opens once, after the shopper has an address', async () => {
  const app = await appWithLinks();
  await openOrPostponeLink('/orders?id=7', app);
  await openPostponedLinkIfAllowed(app);
  expect(app.runOnPage).not.toHaveBeenCalled();
  app.device.store.write('x-address-id', '12');
  // The first round removes the link from storage before opening it, so the second finds nothing.
  for (let visit = 0; visit < 2; visit++) await openPostponedLinkIfAllowed(app);
  const page = opened('/orders?id=7');
  expect(app.runOnPage.mock.calls).toEqual([page]);
});

test('a postponed link doesn’t open again if the shopper has followed it once more', async () => {
  const app = await appWithLinks();
  await openOrPostponeLink('/orders', app);
  app.device.store.write('x-address-id', '12');
  // This time the page opens directly, which also drops the stored link because its text is the
  // same.
  await openOrPostponeLink('/orders', app);
  await openPostponedLinkIfAllowed(app);
  expect(app.runOnPage.mock.calls).toEqual([opened('/orders')]);
});

test('a link to a private page opens on the home page for signed-in shoppers without an address', async () => {
  const app = await appWithLinks();
  const isSignedIn = vi.spyOn(app.session, 'isSignedIn').mockResolvedValue(true);
  await openOrPostponeLink('/orders', app);
  await openPostponedLinkIfAllowed(app);
  expect(app.runOnPage).not.toHaveBeenCalled();
  // With home among the open pages, being signed in is enough. The next step shows that home alone
  // isn't.
  app.navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  isSignedIn.mockResolvedValue(false);
  await openPostponedLinkIfAllowed(app);
  expect(app.runOnPage).not.toHaveBeenCalled();
  isSignedIn.mockResolvedValue(true);
  await openPostponedLinkIfAllowed(app);
  expect(app.runOnPage.mock.calls).toEqual([opened('/orders')]);
});

test('a link with an unknown path opens after the first page, even if nobody is signed in', async () => {
  const app = await appWithLinks();
  app.device.store.write('private_route', '/orders');
  // No route is known for `/new`, so the link is stored although the page isn't private.
  await openOrPostponeLink('/new', app);
  await app.run('action:load_page', { path: '/home' });
  await expect.poll(() => app.runOnPage.mock.calls).toEqual([opened('/new')]);
});

test('a link with an unknown path opens at once if the first page is already shown', async () => {
  const app = await appWithLinks();
  // No first page will load after this, so `openOrPostponeLink` has to release the link itself.
  app.lifecycle.markFirstPageShown();
  await openOrPostponeLink('/new', app);
  expect(app.runOnPage.mock.calls).toEqual([opened('/new')]);
});

test('keeps a postponed link until the app has a configuration', async () => {
  const app = await appWithLinks();
  const { store, documents } = app.device;
  // Read before the routes are emptied, to be put back further down.
  const home = await documents.routes.get('/home');
  await documents.routes.replace(new Map());
  for (const key of ['public_route', 'private_route']) store.remove(key);
  await openOrPostponeLink('/new', app);
  await app.run('action:load_page', { path: '/local_offline' });
  await app.run('action:reload_page');
  expect(app.runOnPage).not.toHaveBeenCalled();

  store.write('public_route', '/home');
  await documents.routes.put(new Map([['/home', home ?? {}]]));
  await app.run('action:load_page', { path: '/home' });
  await expect.poll(() => app.runOnPage.mock.calls).toEqual([opened('/new')]);
});
