import { parameter } from '../../engine/actions/parameters';
import { readLocaleIfStored, type StoredLocale, storeLocale } from '../../platform/settings';
import { switchToStoredLanguageOrEnglish } from '../../platform/texts/appText';
import { withTimeout } from '../../platform/timeLimits';
import { required } from '../../records/codecs';
import { appAction, followingRequest } from '../actions/appAction';
import { callUrlOrReloadPage } from '../actions/loadPage';
import { loadResources } from '../actions/resources';
import type { AppServices } from '../appServices';
import { keepPostponedLinkDuring } from '../links/links';
import { deleteShopperDataAndRestart } from '../session/signOut';
import { applyConsent } from '../start/afterFirstPage';
import { startSendingQueuedEvents } from '../start/lifecycleEvents';

/** How long the page waits for the resources in the new language. */
const resourcesTimeoutMs = 3000;

export const actions = {
  /** Changes the country of the shop. All open pages are reloaded when the shopper returns to them. */
  'action:change_country': appAction(
    {
      /** The code of the country, such as "CO". */
      country: required(parameter.text()),
      ...followingRequest,
    },
    async ({ country }, app, request) => {
      await changeLocale({ ...readLocaleIfStored(app.device.store), country }, app);
      applyConsent(app).catch(app.report);
      app.navigation.markPagesOutdated({ keepTop: false });
      await app.device.fileCache.deleteAllAndRefuseOlder();
      return callUrlOrReloadPage(request, app);
    },
    { receivesForm: true },
  ),

  /** Changes the language. All open pages are reloaded when the shopper returns to them. */
  'action:change_language': appAction(
    {
      /** The code of the language, such as "es-CO". */
      language: required(parameter.text()),
      ...followingRequest,
    },
    async ({ language }, app, request) => {
      await changeLocale({ ...readLocaleIfStored(app.device.store), language }, app);
      app
        .outsideServices()
        .then((services) => services?.engagement.sendLanguageIfIdentifyingAllowed(language), app.report);
      app.navigation.markPagesOutdated({ keepTop: false });
      await app.device.fileCache.deleteAllAndRefuseOlder();
      await withTimeout(loadResources(app), resourcesTimeoutMs);
      return callUrlOrReloadPage(request, app);
    },
    { receivesForm: true },
  ),

  /** Changes the country and the language, and signs the shopper out, because an account belongs to one country. */
  'action:change_locale': appAction(
    { country: required(parameter.text()), language: required(parameter.text()) },
    async ({ country, language }, app) => {
      await changeLocale({ country, language }, app);
      return keepPostponedLinkDuring(app, () => deleteShopperDataAndRestart(app));
    },
    { receivesForm: true },
  ),
};

/** Changes the language and country of the app's own texts and of all later requests. */
async function changeLocale(locale: StoredLocale, app: AppServices): Promise<void> {
  const { device, lifecycle, report } = app;
  if (readLocaleIfStored(device.store).country !== locale.country) {
    // Each country has its own analytics services. Send the queued events now, while the settings still name the
    // services of the old country.
    await startSendingQueuedEvents(app);
    // Analytics services count a change of country as a new visit, so the app reports again that it was opened.
    lifecycle.hasJustOpened = true;
  }
  storeLocale(device.store, locale);
  // If the app's own texts can't be loaded in the new language, the shop's texts are still shown.
  await switchToStoredLanguageOrEnglish(device).catch(report);
}
