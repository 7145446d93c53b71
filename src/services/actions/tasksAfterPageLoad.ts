import { isStartPage, readSpecialRoutes } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { retryUntilCodeLoaded } from '../../platform/loadChunk';
import { endedSessionKey, isTrue } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { isBannerDue, preferencesKey, readTrackingAnswer } from '../consent/permissions';
import { openPostponedLinkIfAllowed } from '../links/links';
import { clearSession } from '../session/signOut';
import { loadRoutesAndTexts } from './resources';

type Task = (path: string, app: AppServices) => Promise<void>;

/** Tasks that run after a page has loaded. They start in this order, and the page doesn't wait for them. */
const tasks: readonly Task[] = [identifyShopper, clearSessionOfDeletedUser, openPostponedLinkOnStartPage];
/** Questions to the shopper. They are not asked on an error page. */
const questions: readonly Task[] = [
  announceEndedSession,
  askForTracking,
  showConsentBanner,
  askForContactPreferences,
  offerPushMessages,
];

export function runTasksAfterPageLoad(path: string, app: AppServices, { hasFailed = false } = {}): void {
  for (const task of hasFailed ? tasks : [...tasks, ...questions])
    retryUntilCodeLoaded(() => task(path, app)).catch(app.report);
}

/**
 * Tells the outside services who has signed in, if the shopper has agreed to that. This happens only once. Services
 * that start later identify the shopper when they start.
 */
async function identifyShopper(_: string, { device, session, outsideServices, lifecycle }: AppServices): Promise<void> {
  const { store } = device;
  if (!lifecycle.isFirstPageShown || store.read('is_identified') === 'true' || !(await session.isSignedIn())) return;
  await (await outsideServices())?.identifyOrForgetUser();
  store.write('is_identified', 'true');
}

/** Tells shoppers that their session has ended, unless they have signed out themselves. */
async function announceEndedSession(_: string, app: AppServices): Promise<void> {
  if (app.device.store.read(endedSessionKey))
    await (await import('../session/endedSession')).offerSignInAfterSessionEnd(app);
}

/** Asks every shopper once, on the first page of the shop. */
async function askForTracking(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  if (isStartPage(path, store) && readTrackingAnswer(store) === 'notSet')
    await (await import('../consent/trackingQuestion')).askAboutTrackingOnceOnStartPage(app);
}

async function showConsentBanner(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  const { home, entrance, offline } = readSpecialRoutes(store);
  // A sign-out sets `runNextExecution` to "true", so that the banner doesn't appear right afterwards on the first page.
  // The next start of the app resets it.
  const isDue = path === home || (path === entrance && store.read('runNextExecution') !== 'true');
  if (!isDue || path === offline || !isBannerDue(app)) return;
  await (await import('../consent/consent')).showConsentBannerIfDue(app);
}

/** Asks shoppers once, after they have signed in, how the shop may contact them. */
async function askForContactPreferences(path: string, app: AppServices): Promise<void> {
  const { session, device } = app;
  const isDue = async () => !isTrue(device.store.read(preferencesKey)) && session.isSignedIn();
  if (!isHomePage(path, device.store) || !(await isDue())) return;
  const consent = await import('../consent/consent');
  if (!(await consent.isConsentRequiredInCountry(app))) return;

  const pagePath = findPreferencesPage(device.store);
  if (pagePath === undefined) await consent.showContactPreferences(app);
  else await openPreferencesPageAfterOtherQuestions(pagePath, isDue, app);
  // If the shopper has signed out in the meantime, the question wasn't answered.
  if (await session.isSignedIn()) device.store.write(preferencesKey, 'true');
}

/** Whether the shop's home page is at this path. Until the configuration is loaded, the offline page stands in for it. */
function isHomePage(path: string, store: KeyValueStore): boolean {
  const { home, offline } = readSpecialRoutes(store);
  return path === home && path !== offline;
}

/**
 * Returns the path of the shop's own page for the contact preferences. A shop without such a page names none or the
 * offline page. The app then shows its own sheet.
 */
function findPreferencesPage(store: KeyValueStore): string | undefined {
  const { notificationPreference, offline } = readSpecialRoutes(store);
  return notificationPreference === offline ? undefined : notificationPreference || undefined;
}

async function openPreferencesPageAfterOtherQuestions(
  path: string,
  isDue: () => Promise<boolean>,
  app: AppServices,
): Promise<void> {
  const { askOnStartPageAfterOthers } = await import('../consent/askOnStartPageAfterOthers');
  const show = () => app.runOnPage({ action: path, type: 'navigation', parameters: {} });
  await askOnStartPageAfterOthers({ id: 'preferences', isDue, show }, app);
}

async function openPostponedLinkOnStartPage(path: string, app: AppServices): Promise<void> {
  // Until the configuration is loaded, there is no start page, and the app couldn't open the link.
  if (isStartPage(path, app.device.store)) await openPostponedLinkIfAllowed(app);
}

/** Asks for permission to send push messages, on the page that the shop has chosen for this. */
async function offerPushMessages(path: string, app: AppServices): Promise<void> {
  const { initializationRoute } = await app.sections.readUpToDate('notification');
  if (path === initializationRoute) await (await import('./push')).askForPushUnlessRefusedOrOnFirstPage(app);
}

async function clearSessionOfDeletedUser(path: string, app: AppServices): Promise<void> {
  if (path !== readSpecialRoutes(app.device.store).userDeleted) return;
  await clearSession(app);
  await loadRoutesAndTexts(app);
}
