import { isStartPage, readSpecialRoutes } from '../../network/specialRoutes';
import { retryUntilLoaded } from '../../platform/loadChunk';
import { endedSessionKey, isTrue } from '../../platform/settings';
import { isBannerDue, preferencesKey, trackingAnswer } from '../consent/gate';
import { openWaitingLink } from '../links/links';
import type { AppParts } from '../parts';
import { clearSession } from '../session/signOut';
import { loadResources } from './resources';

type Check = (path: string, app: AppParts) => Promise<void>;

/** What is due once a certain page has loaded. The checks start in this order, and the page waits for none. */
const checks: readonly Check[] = [introduce, forgetDeletedUser, openLinkThatWaits];
/** Nobody is asked anything in front of a page of failure. */
const questions: readonly Check[] = [tellOfEnd, askForTracking, showConsentBanner, showPreferences, offerMessages];

export function runPageChecks(path: string, app: AppParts, hasFailed = false): void {
  for (const check of hasFailed ? checks : [...checks, ...questions])
    retryUntilLoaded(() => check(path, app)).catch(app.report);
}

/** Outside services learn once who has signed in, as far as they may. Those that have yet to begin ask for it then. */
async function introduce(_: string, { device, session, outside, life }: AppParts): Promise<void> {
  const { store } = device;
  if (!life.isCalm || store.read('is_identified') === 'true' || !(await session.isSignedIn())) return;
  await (await outside())?.identify();
  store.write('is_identified', 'true');
}

/** Whoever was signed out without having wished for it reads so. */
async function tellOfEnd(_: string, app: AppParts): Promise<void> {
  if (app.device.store.read(endedSessionKey)) await (await import('../session/endedSession')).tellOfEnd(app);
}

/** Everybody is asked once, on the first page that they reach. */
async function askForTracking(path: string, app: AppParts): Promise<void> {
  const { store } = app.device;
  if (isStartPage(path, store) && trackingAnswer(store) === 'notSet')
    await (await import('../consent/trackingQuestion')).askForFirstAnswer(app);
}

async function showConsentBanner(path: string, app: AppParts): Promise<void> {
  const { store } = app.device;
  const { home, entrance, offline } = readSpecialRoutes(store);
  // Whoever has just signed out is not asked before the next sign-in.
  const isDue = path === home || (path === entrance && store.read('runNextExecution') !== 'true');
  if (!isDue || path === offline || !isBannerDue(app)) return;
  await (await import('../consent/consent')).showBannerIfNeeded(app);
}

/** Whoever signs in chooses once how to hear of the shop. */
async function showPreferences(path: string, app: AppParts): Promise<void> {
  const { store } = app.device;
  const { home, offline, notificationPreference: page } = readSpecialRoutes(store);
  if (path !== home || path === offline || isTrue(store.read(preferencesKey))) return;
  if (!(await app.session.isSignedIn())) return;
  const consent = await import('../consent/consent');
  if (!(await consent.isConsentManaged(app))) return;
  if (page && page !== offline) {
    const { askInTurn } = await import('../consent/questions');
    const show = () => app.runOnPage({ action: page, type: 'navigation', parameters: {} });
    const isDue = async () => !isTrue(store.read(preferencesKey)) && app.session.isSignedIn();
    await askInTurn({ id: 'preferences', isDue, show }, app);
  } else await consent.showPreferences(app, false);
  // Whoever has signed out meanwhile has not been asked.
  if (await app.session.isSignedIn()) store.write(preferencesKey, 'true');
}

async function openLinkThatWaits(path: string, app: AppParts): Promise<void> {
  // An app that knows no routes yet could not open it.
  if (isStartPage(path, app.device.store)) await openWaitingLink(app);
}

/** The shop names the page on which shoppers like to be asked for messages. */
async function offerMessages(path: string, app: AppParts): Promise<void> {
  const { initializationRoute } = await app.sections.read('notification');
  if (path === initializationRoute) await (await import('./push')).offerPush(app);
}

async function forgetDeletedUser(path: string, app: AppParts): Promise<void> {
  if (path !== readSpecialRoutes(app.device.store).userDeleted) return;
  await clearSession(app);
  await loadResources(app);
}
