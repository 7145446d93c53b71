import { parameter } from '../../engine/actions/parameters';
import { type StoredLocale, storedLocale, storeLocale } from '../../platform/settings';
import { applyLocale } from '../../platform/texts/appText';
import { withTimeout } from '../../platform/timeLimits';
import { required } from '../../records/codecs';
import { formAction, next } from '../actions/action';
import { fetchOrReload } from '../actions/loading';
import { loadResources } from '../actions/resources';
import { keepingLink } from '../links/links';
import type { AppParts } from '../parts';
import { signOut } from '../session/signOut';
import { tellOutside } from '../start/afterFirstPage';
import { finishTelling } from '../start/lifeEvents';

/** So long the page waits for the resources in its new language, in milliseconds. */
const patience = 3000;

export const actions = {
  /** Changes the country of the shop. All open pages are reloaded when the shopper returns to them. */
  'action:change_country': formAction(
    {
      /** The code of the country, such as "CO". */
      country: required(parameter.text()),
      ...next,
    },
    async ({ country }, app, request) => {
      await change({ ...storedLocale(app.device.store), country }, app);
      tellOutside(app).catch(app.report);
      app.navigation.invalidate({ keepTop: false });
      await app.device.fileCache.clear();
      return fetchOrReload(request, app);
    },
  ),

  /** Changes the language. All open pages are reloaded when the shopper returns to them. */
  'action:change_language': formAction(
    {
      /** The code of the language, such as "es-CO". */
      language: required(parameter.text()),
      ...next,
    },
    async ({ language }, app, request) => {
      await change({ ...storedLocale(app.device.store), language }, app);
      app.outside().then((services) => services?.engagement.changeLanguage(language), app.report);
      app.navigation.invalidate({ keepTop: false });
      await app.device.fileCache.clear();
      await withTimeout(loadResources(app), patience);
      return fetchOrReload(request, app);
    },
  ),

  /** Changes the country and the language, and signs the shopper out, because an account belongs to one country. */
  'action:change_locale': formAction(
    { country: required(parameter.text()), language: required(parameter.text()) },
    async ({ country, language }, app) => {
      await change({ country, language }, app);
      return keepingLink(app, () => signOut(app));
    },
  ),
};

async function change(locale: StoredLocale, app: AppParts): Promise<void> {
  const { device, life, report } = app;
  if (storedLocale(device.store).country !== locale.country) {
    await finishTelling(app);
    // For those who count visits it is another shop.
    life.hasJustOpened = true;
  }
  storeLocale(device.store, locale);
  // Without the app's own texts in that language the shop's are good enough.
  await applyLocale(device).catch(report);
}
