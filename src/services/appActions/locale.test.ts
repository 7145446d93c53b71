/*
 * Runs the actions for language, country and stored choices by name against a test app. The tests
 * first fill its store, cache or page stack, then check the texts, settings, page validity and
 * requests that result.
 */
import { expect, test } from 'vitest';
import { unansweredResult } from '../../engine/actions/response';
import { appText } from '../../platform/texts/appText';
import { testApp } from '../testing';

// An undefined third value means that `appText` has no entry for "allow" in that language. "tlh"
// falls back to English.
test.each([
  ['es-CO', 'Reintentar', 'Permitir'],
  ['es_US', 'Reintentar', 'Permitir'],
  ['pt-br', 'Tentar novamente', 'Permitir'],
  ['zh-Hans-CN', '重试', undefined],
  ['he', 'ניסיון חוזר', undefined],
  ['id-ID', 'Coba lagi', undefined],
  ['tlh', 'Try again', undefined],
])('after choosing the language %s, the app says "%s"', async (language, retry, allow) => {
  const app = await testApp();
  await app.run('action:change_language', { language });
  expect([appText('offlineRetryButton'), appText('allow')]).toEqual([retry, allow]);
  // The tag arrives as it was given, so "es_US" keeps its underscore.
  expect(app.device.setDocumentLanguage).toHaveBeenLastCalledWith(language);
});

test.each([
  ['action:change_language', 'es-CO', 'US'],
  ['action:change_country', 'en-US', 'CO'],
])('%s stores the choice, clears the cache and reloads all open pages', async (action, ...locale) => {
  const app = await testApp();
  const { store, fileCache } = app.device;
  const request = { address: '/home', parameters: {} };
  app.navigation.openPageUnlessJustOpened({ path: '/home', ...request });
  app.navigation.openPageUnlessJustOpened({ path: '/cart', ...request });
  await fileCache.write('page', 'English', 60);
  const [language, country] = locale;
  // Each action uses only its own value. The other expected value, such as "US" after a change of
  // language, must come from `readLocaleIfStored`.
  await app.run(action, { language, country });
  expect([store.read('persistent:language'), store.read('persistent:country')]).toEqual(locale);
  expect(await fileCache.readUnlessExpired('page')).toBeUndefined();
  // Both pages are marked as outdated, and then the reload makes the top one valid again.
  expect(app.navigation.pagesInStack.map(({ valid }) => valid)).toEqual([false, true]);
  expect(app.backendRequests().at(-1)?.url).toBe('backend:/cart');
});

// "action:save_user_preference" never calls `markPagesOutdated`, so here the mark must come from
// the failed reload itself.
test.each([
  ['action:change_language', { language: 'es-CO' }],
  ['action:save_selected_poc', { pocId: '7' }],
  ['action:save_user_preference', { key: 'order', value: 'cheapest', shouldUpdate: 'true' }],
])('marks a page as outdated when it can’t be reloaded after %s', async (action, parameters) => {
  const app = await testApp({ 'backend:/cart': unansweredResult });
  app.navigation.openPageUnlessJustOpened({ path: '/cart', address: '/cart', parameters: {} });
  await app.run(action, parameters);
  expect(app.navigation.currentPage?.valid).toBe(false);
});

test('changing the country and the language signs the shopper out, and keeps the new locale', async () => {
  const app = await testApp();
  app.device.store.write('poc_id', '7');
  // `country` is required, so without it the action stops before anything is deleted.
  await app.run('action:change_locale', { language: 'es-CO' });
  expect(app.device.store.read('poc_id')).toBe('7');
  await app.run('action:change_locale', { language: 'es-CO', country: 'CO' });
  // `read` is passed without its object, so it must work without `this`.
  expect(['poc_id', 'persistent:language', 'persistent:country'].map(app.device.store.read)).toEqual([
    undefined,
    'es-CO',
    'CO',
  ]);
});
