/*
 * Checks the texts that `ownText` returns once `applyLocale` has read the language from the
 * device's store, so each case stores its locale first.
 */
import { expect, test } from 'vitest';
import { storeLocale } from '../settings';
import { testDevice } from '../testing';
import { applyLocale, ownText } from './ownText';

// The "de" row expects two English texts beside a German one: the fallback is decided for each
// text, not for the whole language.
test.each([
  ['pt', 'Privacidade de dados', 'Permitir', 'Esta página não pode ser mostrada aqui.'],
  ['es-CO', 'Administrar la privacidad de los datos', 'Permitir', 'Esta página no se puede mostrar aquí.'],
  ['ar-EG', 'إدارة خصوصية البيانات', 'السماح', 'لا يمكن عرض هذه الصفحة هنا.'],
  ['de', 'Manage data privacy', 'Allow', 'Diese Seite kann hier nicht angezeigt werden.'],
])('in "%s" each text says what it is for', async (language, ...texts) => {
  const device = testDevice();
  storeLocale(device.store, { language, country: undefined });
  await applyLocale(device);
  const names = ['trackingUsageTitle', 'allow', 'refusedPage'] as const;
  expect(names.map((name) => ownText(name))).toEqual(texts);
});
