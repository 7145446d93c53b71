import type { ActionResult } from '../../engine/actions/response';
import { type StoredLocale, storedLocale, storeLocale } from '../../platform/settings';
import { keepingLink } from '../links/links';
import { signOut } from '../session/signOut';
import { tellOutside } from '../start/afterFirstPage';
import { finishTelling } from '../start/lifeEvents';
import { applyLocale } from '../texts/ownText';
import type { ActionRequest, AppParts } from './handler';
import { fetchOrReload } from './loading';
import { loadResources } from './resources';

/** Other countries have other pages; what is kept of the last one's goes. */
export async function changeCountry(request: ActionRequest, app: AppParts): Promise<ActionResult | undefined> {
  const { country } = request.parameters ?? {};
  if (country === undefined) return undefined;
  await change({ ...storedLocale(app.device.store), country }, app);
  tellOutside(app).catch(app.report);
  await app.device.cache.clear();
  return showAnew(request, app);
}

/** So long the page waits for the resources in its new language, in milliseconds. */
const patience = 3000;

/** All open pages load again when they are next seen, in the new language. */
export async function changeLanguage(request: ActionRequest, app: AppParts): Promise<ActionResult | undefined> {
  const { language } = request.parameters ?? {};
  if (language === undefined) return undefined;
  await change({ ...storedLocale(app.device.store), language }, app);
  app.outside().then((services) => services?.engagement.changeLanguage(language), app.report);
  app.navigation.invalidate({ keepTop: false });
  await app.device.cache.clear();
  await Promise.race([loadResources(app), new Promise((resolve) => setTimeout(resolve, patience))]);
  return showAnew(request, app);
}

/** Accounts belong to a country: whoever moves signs in anew. */
export async function changeLocale(request: ActionRequest, app: AppParts): Promise<ActionResult | undefined> {
  const { country, language } = request.parameters ?? {};
  if (country === undefined || language === undefined) return undefined;
  await change({ country, language }, app);
  return keepingLink(app, () => signOut(request, app));
}

/** A page that could not come as it is now comes when the network is back. */
async function showAnew(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const result = await fetchOrReload(request, app);
  if (result.unanswered) app.navigation.invalidate({ keepTop: false });
  return result;
}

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
