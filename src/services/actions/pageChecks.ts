import { isStartPage, readSpecialRoutes } from '../../network/specialRoutes';
import { retryUntilLoaded } from '../../platform/loadChunk';
import { endedSessionKey, isTrue } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { isBannerDue, preferencesKey, readTrackingAnswer } from '../consent/permissions';
import { openPostponedLink } from '../links/links';
import { clearSession } from '../session/signOut';
import { loadRoutesAndTexts } from './resources';

type Check = (path: string, app: AppServices) => Promise<void>;

/** What is due once a certain page has loaded. The checks start in this order, and the page waits for none. */
const checks: readonly Check[] = [identifyShopper, clearSessionOfDeletedUser, openPendingLink];
/** Nobody is asked anything in front of a page of failure. */
const questions: readonly Check[] = [
  announceEndedSession,
  askForTracking,
  showConsentBanner,
  showPreferences,
  offerPushMessages,
];

export function runPageChecks(path: string, app: AppServices, hasFailed = false): void {
  for (const check of hasFailed ? checks : [...checks, ...questions])
    retryUntilLoaded(() => check(path, app)).catch(app.report);
}

/** Outside services learn once who has signed in, as far as they may. Those that have yet to begin ask for it then. */
async function identifyShopper(_: string, { device, session, outsideServices, lifecycle }: AppServices): Promise<void> {
  const { store } = device;
  if (!lifecycle.isFirstPageShown || store.read('is_identified') === 'true' || !(await session.isSignedIn())) return;
  await (await outsideServices())?.identify();
  store.write('is_identified', 'true');
}

/** Whoever was signed out without having wished for it reads so. */
async function announceEndedSession(_: string, app: AppServices): Promise<void> {
  if (app.device.store.read(endedSessionKey)) await (await import('../session/endedSession')).showSignedOutDialog(app);
}

/** Everybody is asked once, on the first page that they reach. */
async function askForTracking(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  if (isStartPage(path, store) && readTrackingAnswer(store) === 'notSet')
    await (await import('../consent/trackingQuestion')).askAboutTrackingOnce(app);
}

async function showConsentBanner(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  const { home, entrance, offline } = readSpecialRoutes(store);
  // Whoever has just signed out is not asked before the next sign-in.
  const isDue = path === home || (path === entrance && store.read('runNextExecution') !== 'true');
  if (!isDue || path === offline || !isBannerDue(app)) return;
  await (await import('../consent/consent')).showBannerIfDue(app);
}

/** Whoever signs in chooses once how to hear of the shop. */
async function showPreferences(path: string, app: AppServices): Promise<void> {
  const { store } = app.device;
  const { home, offline, notificationPreference: page } = readSpecialRoutes(store);
  if (path !== home || path === offline || isTrue(store.read(preferencesKey))) return;
  if (!(await app.session.isSignedIn())) return;
  const consent = await import('../consent/consent');
  if (!(await consent.isConsentManaged(app))) return;
  if (page && page !== offline) {
    const { askWhenIdle } = await import('../consent/askWhenIdle');
    const show = () => app.runOnPage({ action: page, type: 'navigation', parameters: {} });
    const isDue = async () => !isTrue(store.read(preferencesKey)) && app.session.isSignedIn();
    await askWhenIdle({ id: 'preferences', isDue, show }, app);
  } else await consent.showPreferences(app, false);
  // Whoever has signed out meanwhile has not been asked.
  if (await app.session.isSignedIn()) store.write(preferencesKey, 'true');
}

async function openPendingLink(path: string, app: AppServices): Promise<void> {
  // An app that knows no routes yet could not open it.
  if (isStartPage(path, app.device.store)) await openPostponedLink(app);
}

/** The shop names the page on which shoppers like to be asked for messages. */
async function offerPushMessages(path: string, app: AppServices): Promise<void> {
  const { initializationRoute } = await app.sections.readFresh('notification');
  if (path === initializationRoute) await (await import('./push')).registerForPushUnlessRefused(app);
}

async function clearSessionOfDeletedUser(path: string, app: AppServices): Promise<void> {
  if (path !== readSpecialRoutes(app.device.store).userDeleted) return;
  await clearSession(app);
  await loadRoutesAndTexts(app);
}
