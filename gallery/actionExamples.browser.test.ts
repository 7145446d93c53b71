/*
 * Taps through the examples of all documented actions in a real browser, one test per example.
 * Each test starts the app with canned answers, swaps in fresh device mocks, takes a snapshot,
 * fills the fields and clicks the buttons. It passes when the snapshot changes and the reported
 * errors are exactly the expected ones. `app` is shared with the cleanup, which closes it after
 * each test.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { configuration, startApp } from '../src/app/testing';
import { testDevice } from '../src/platform/testing';
import { saveTokensAndShopperId } from '../src/services/session/tokens';
import { documentedActionNames, findActionDescription } from './actions';
import { findAndParseChapter } from './chapters';
import { isPage } from './openExample';

/**
 * Loaded with a top-level await because `test.each` needs the full list of cases while the tests
 * are still being collected.
 */
const galleryPages = await Promise.all(
  documentedActionNames.map(async (name) => [name, await findActionDescription(name)] as const),
);
/**
 * One case per example, as name, caption and example. An action without a description or examples
 * adds no case.
 */
const examples = galleryPages.flatMap(([name, galleryPage]) =>
  Object.entries(galleryPage?.examples ?? {}).map(([caption, example]) => [name, caption, example] as const),
);

/**
 * Shaped like a JWT, of which only the middle part holds data. `exp` counts seconds, so 9e9 lies
 * in the year 2255 and the token doesn't expire during a run.
 */
const token = `x.${btoa(JSON.stringify({ sub: 'alex', exp: 9e9 }))}.x`;
const actionsAfterSignIn = ['action:change_notification_channel_permission', 'action:refresh_token'];
/** Errors that an example is expected to report, because browsers can't do what the action asks for. */
const expectedErrors: Readonly<Record<string, string>> = {
  'action:launch_settings': "Error: A browser can't open the phone's settings.",
};

/**
 * Each key is used twice in the answer to "/flags", as the name of the flag and of its variable:
 * `auth` becomes { auth: { variables: { auth: … } } }.
 */
const sections = {
  auth: { tenant: 'shop', client_id: 'shop-app' },
  privacy_config: {
    supported_countries: ['co'],
    read_preferences_domain: location.host,
    preference_center_id: 'shop',
  },
};
/**
 * Takes the first code block without a caption from the consent chapter, starting at its first
 * brace. That text is parsed as JSON below, so editing the chapter changes this answer.
 */
const [consentTexts = ''] = (findAndParseChapter('consent')?.pieces ?? []).flatMap((piece) =>
  'code' in piece ? piece.code.slice(piece.code.indexOf('{')) : [],
);
const shop = configuration(`${location.origin}/api`);
/**
 * Copies of the first route that differ only in path and address, so that examples can navigate to
 * these pages.
 */
const additionalRoutes = ['/search', '/others', '/privacy', '/account'].map((path) => ({
  ...shop.routes[0],
  path,
  processedUrl: `${location.origin}/api${path}`,
}));
const backend = {
  '/daz-uvuzudiz/config/core': {
    action: { save: { ...shop, routes: [...shop.routes, ...additionalRoutes], analyticsIdentifyRoute: '/cart' } },
  },
  '/flags': Object.fromEntries(Object.entries(sections).map(([name, own]) => [name, { variables: { [name]: own } }])),
  '/consent/bannersdk/v2/applicationdata': JSON.parse(consentTexts),
  '/identity/shop/j/oauth2/v2.0/token': {
    access_token: token,
    refresh_token: 'r',
    id_token: token,
    token_type: 'Bearer',
  },
  '/access/v1/oauth/token': { access_token: 'access' },
  '/consentmanager/v1/preferencecenters/shop/datasubjects/preferences': { Purposes: [] },
};

let app: Awaited<ReturnType<typeof startApp>>;
// The app is closed first, while it still has the device it ran with. The storage is cleared last.
afterEach(async () => {
  await app.close();
  // Requests and timers of this example may still write to the storage. A new device keeps these writes away from the
  // next example.
  Object.assign(app.device, testDevice());
  localStorage.clear();
});

test.each(examples)('example of %s, "%s": a tap has an effect and causes no error', async (name, _, example) => {
  // An example that isn't a page becomes the body of one. `flat` lets it be a single node or a
  // list of nodes.
  const page = isPage(example) ? example : { type: 'page', body: [example].flat() };
  const answers = Object.entries({ ...backend, '/product?mediaSource=deepLink': { render: [page] } });
  // Each answer is a function because the body of a `Response` can be read only once, and an
  // address may be requested again.
  app = await startApp(
    '/product',
    Object.fromEntries(answers.map(([address, answer]) => [address, () => Response.json(answer)])),
  );
  // These mocks replace the app's own after the start, so calls made while starting don't count.
  // Keeping them in variables lets `now` read their call counts.
  const { loadPhone, openExternally, openAppStore, closeWindowOrThrow, visitSite, secrets } = testDevice();
  Object.assign(app.device, {
    loadPhone,
    openExternally,
    openAppStore,
    closeWindowOrThrow,
    visitSite,
    secrets,
  });
  if (actionsAfterSignIn.includes(name)) {
    await saveTokensAndShopperId(app.device, {
      token,
      tokenType: 'Bearer',
      refreshToken: 'r',
      tokenJourney: 'j',
      tokenId: 'i',
    });
  }
  const all = <E extends HTMLElement>(selector: string) => [...app.element.querySelectorAll<E>(selector)];
  // The buttons are collected only once below, so the page has to be drawn before that.
  await expect.poll(() => app.element.innerHTML).toMatch(/<(button|input)/);
  app.lifecycle.markFirstPageShown();

  /** Everything that a tap can change: the page, the phone, and the requests to the backend. */
  const now = () => ({
    address: location.href,
    text: app.element.textContent,
    places: all('*').map(({ scrollTop }) => scrollTop),
    phone: [openExternally, openAppStore, closeWindowOrThrow, visitSite, loadPhone].map(
      ({ mock }) => mock.calls.length,
    ),
    postCount: app.requests.filter(({ method, url }) => method === 'POST' && !url.endsWith('/flags')).length,
  });
  // Taken before the fields are filled, so an effect of typing counts as well. The typed text
  // itself doesn't, because `textContent` leaves out the values of inputs.
  const before = now();
  const buttons = all('button');
  for (const field of all('input')) await userEvent.fill(field, 'cola');
  for (const button of buttons) button.click();
  await expect.poll(now).not.toEqual(before);
  // An action without an entry gives an empty list, so a single reported error fails its test.
  expect(app.reported.mock.calls.map(String)).toEqual([expectedErrors[name]].filter(Boolean));
});
