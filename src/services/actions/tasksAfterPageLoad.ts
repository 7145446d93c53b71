import { isHomeOrEntrancePage, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import { retryWhileCodeFailsToLoad } from '../../platform/loadChunk';
import { endedSessionKey, isTrueIgnoringCase } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { bannerPausedKey, isBannerDue, preferencesKey, readTrackingAnswer } from '../consent/permissions';
import { openPostponedLinkIfAllowed } from '../links/links';
import { deleteShopperData } from '../session/signOut';
import { loadResources } from './resources';

type Task = (path: string, app: AppServices) => Promise<void>;

/**
 * Tasks that run after a page has loaded. Each task checks whether it is due on this page. The tasks start in this
 * order, and the page doesn't wait for them.
 */
const tasks: readonly Task[] = [identifyShopper, deleteDataOfDeletedUser, openLinkAfterStart];
/** Questions to the shopper. They are not asked on an error page. */
const questions: readonly Task[] = [
  announceEndedSession,
  askAboutTracking,
  askForConsent,
  askForPreferences,
  askForPush,
];

export function runTasksAfterPageLoad(path: string, app: AppServices, { hasFailed = false } = {}): void {
  for (const task of hasFailed ? tasks : [...tasks, ...questions])
    retryWhileCodeFailsToLoad(() => task(path, app)).catch(app.report);
}

/**
 * Tells the third-party services who has signed in, if the shopper has agreed to that. This happens only once. Services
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

/** Asks every shopper once whether the app may track them, on the first page of the shop. */
async function askAboutTracking(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  if (isHomeOrEntrancePage(path, store) && readTrackingAnswer(store) === 'notSet')
    await (await import('../consent/trackingQuestion')).askUnansweredTrackingQuestionOnStartPage(app);
}

/** On the home page or entrance page, asks for consent to the use of data if the shopper hasn't answered yet. */
async function askForConsent(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  const { home, entrance, offline } = readHomeAndSpecialPagePaths(store);
  const isDue = path === home || (path === entrance && store.read(bannerPausedKey) !== 'true');
  if (!isDue || path === offline || !isBannerDue(app)) return;
  await (await import('../consent/consent')).askForConsent(app);
}

/** Asks shoppers once, after they have signed in, how the shop may contact them. */
async function askForPreferences(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  const { home, offline } = readHomeAndSpecialPagePaths(store);
  // Until the configuration is loaded, the offline page stands in for the home page.
  const isHomePage = path === home && path !== offline;
  const isDue = isHomePage && !isTrueIgnoringCase(store.read(preferencesKey)) && (await app.session.isSignedIn());
  if (!isDue) return;
  const { askForContactPreferencesOnce, isConsentRequiredInCountry } = await import('../consent/consent');
  if (!(await isConsentRequiredInCountry(app))) return;
  await askForContactPreferencesOnce(app);
  // Signing out closes the question about contact preferences without an answer. Only remember the question as answered
  // if the shopper is still signed in.
  if (await app.session.isSignedIn()) store.write(preferencesKey, 'true');
}

async function openLinkAfterStart(path: string, app: AppServices): Promise<void> {
  // Until the configuration is loaded, no page counts as the start page. The app couldn't open the link yet.
  if (isHomeOrEntrancePage(path, app.device.store)) await openPostponedLinkIfAllowed(app);
}

/** Asks for permission to send push messages, on the page that the shop has chosen for this. */
async function askForPush(path: string, app: AppServices): Promise<void> {
  const { initializationRoute } = await app.sections.readAfterDueRefresh('notification');
  if (path === initializationRoute) await (await import('./push')).offerPushUnlessFirstPageOrRefused(app);
}

async function deleteDataOfDeletedUser(path: string, app: AppServices): Promise<void> {
  if (path !== readHomeAndSpecialPagePaths(app.device.store).userDeleted) return;
  await deleteShopperData(app);
  await loadResources(app);
}
