/*
 * Checks which texts `appText` returns after `switchToStoredLanguageOrEnglish` has read the locale
 * from a device's store. The chosen texts live in a variable of the `appText` module, so they
 * outlast a device and carry over from one step or test to the next. Each switch rebuilds them
 * from English plus the translations at hand.
 */
import { expect, test } from 'vitest';
import { storeLocale } from '../settings';
import { testDevice } from '../testing';
import { appText, switchToStoredLanguageOrEnglish } from './appText';
import { translations } from './translations';

// "de" gives undefined twice because `english` lacks these late-loaded texts, so there is nothing
// to fall back on.
test.each([
  ['pt', 'Privacidade de dados', 'Permitir', 'Esta página não pode ser mostrada aqui.'],
  ['es-CO', 'Administrar la privacidad de los datos', 'Permitir', 'Esta página no se puede mostrar aquí.'],
  ['ar-EG', 'إدارة خصوصية البيانات', 'السماح', 'لا يمكن عرض هذه الصفحة هنا.'],
  ['de', undefined, undefined, 'Diese Seite kann hier nicht angezeigt werden.'],
])('the texts for the language "%s" are right', async (language, ...texts) => {
  const device = testDevice();
  storeLocale(device.store, { language, country: undefined });
  await switchToStoredLanguageOrEnglish(device);
  const names = ['trackingUsageTitle', 'allow', 'refusedPage'] as const;
  expect(names.map(appText)).toEqual(texts);
});

/** Creates a phone with these settings that is offline. */
function offlinePhone(settings: Readonly<Record<string, string>>) {
  const device = testDevice(settings);
  // This promise never settles, so whatever text appears must come from the store.
  device.fetchTranslations.mockImplementation(() => new Promise(() => {}));
  return device;
}

test('from the second visit on, the app has the texts of the shopper’s language without a network', async () => {
  const first = testDevice({ 'persistent:language': 'es-CO' });
  await switchToStoredLanguageOrEnglish(first);
  const settings = Object.fromEntries(first.store.keys().map((key) => [key, first.store.read(key) ?? '']));
  // Resets the shared texts to English. Otherwise the Spanish left by the first visit would
  // satisfy the check below.
  await switchToStoredLanguageOrEnglish(testDevice());
  expect(appText('offlineRetryButton')).toBe('Try again');

  void switchToStoredLanguageOrEnglish(offlinePhone(settings));
  expect(appText('offlineRetryButton')).toBe('Reintentar');
  // After a release the file has another name. The stored texts are shown until the new file has loaded.
  const older = settings['persistent:translations']?.replace('es.json', 'before/es.json') ?? '';
  // Not awaited: the stored texts are shown before the first `await`, while the changed file name
  // starts a request that would last until the timeout.
  void switchToStoredLanguageOrEnglish(offlinePhone({ ...settings, 'persistent:translations': older }));
  expect(appText('offlineRetryButton')).toBe('Reintentar');
});

test('texts that load late don’t replace those of a language that was chosen since', async () => {
  const device = testDevice({ 'persistent:language': 'es-CO' });
  let arrive = () => {};
  device.fetchTranslations.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => (arrive = resolve));
    return translations;
  });
  // Must start before "pt" is stored, because `loadTexts` remembers the language at its start and
  // compares it after the download.
  const spanish = switchToStoredLanguageOrEnglish(device);
  storeLocale(device.store, { language: 'pt', country: undefined });
  await switchToStoredLanguageOrEnglish(device);
  arrive();
  // Lets the late Spanish load finish, so that it has had its chance to replace the Portuguese
  // texts.
  await spanish;
  expect(appText('offlineRetryButton')).toBe('Tentar novamente');
});
