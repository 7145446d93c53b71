import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { routeSettingKeys } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { clearPictureCaches } from '../../platform/pictureCache';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import type { AppServices } from '../appServices';
import { bannerPausedKey } from '../consent/permissions';
import { startBackgroundTasks } from '../start/afterFirstPage';
import { startSendingQueuedEvents } from '../start/lifecycleEvents';
import { loadFirstPath } from '../start/loadFirstPath';

/** Deletes everything that belongs to the shopper, and returns to the first page. */
export async function deleteShopperDataAndRestart(app: AppServices): Promise<ActionResult> {
  app.messages.removeAllNotices();
  resetNavigation(app);
  await startSendingQueuedEvents(app, { isSignOut: true });
  const isCleared = deleteShopperData(app).then(() => true);
  if (!(await withTimeout(isCleared, timeLimits.signOut))) app.report(new Error('Clear repositories timeout'));
  return restart(app);
}

/**
 * Called after the shopper has signed out in another tab. That tab has already deleted the shopper's data on the phone,
 * so this tab only clears its own data and restarts.
 */
export async function clearTabDataAndRestart(app: AppServices): Promise<ActionResult> {
  resetNavigation(app);
  await startSendingQueuedEvents(app);
  clearTabData(app);
  return restart(app);
}

function resetNavigation({ navigation }: AppServices): void {
  navigation.closeOverlays();
  navigation.bottomBarRoutes = [];
}

async function restart(app: AppServices): Promise<ActionResult> {
  const goTo = await loadFirstPath(app);
  app.lifecycle.markFirstPageShown();
  startBackgroundTasks(app);
  return { ...emptyResult, goTo };
}

/** Deletes the shopper's tokens, settings and everything else that is stored for them. Never rejects. */
export async function deleteShopperData(app: AppServices, { keepConfiguration = false } = {}): Promise<void> {
  const { session, device, report } = app;
  // The settings tell whether anybody is signed in, so this call reads them before they are cleared.
  const deletingTokens = session.deleteTokensIfAnyAndStartRevoking();
  // The tab and the settings are cleared before the first `await`. Otherwise a shopper who signs in again at once would
  // lose the settings of the new session.
  clearTabData(app);
  clearSettings(device.store, { keepConfiguration });
  // If one step fails, the others still run.
  const steps = [
    deletingTokens.then((wasSignedIn) => wasSignedIn && pauseConsentBanner(device.store)),
    ...deleteFilesAndDocuments(device, keepConfiguration),
    import('../consent/choices').then((choices) => choices.deleteSentContactChoices(device.secrets)),
    import('../actions/push').then((push) => push.pausePushAndCloseNotifications(app)),
  ];
  await Promise.all(steps.map((step) => step.catch(report)));
}

/** Keeps the entrance page from asking for consent right after a sign-out. The pause ends at the next start of the app. */
function pauseConsentBanner(store: KeyValueStore): void {
  store.write(bannerPausedKey, 'true');
}

/** With `keepConfiguration`, the shop's routes and the skeletons of its pages stay. */
function deleteFilesAndDocuments(device: Device, keepConfiguration: boolean): readonly Promise<unknown>[] {
  const { themes, templates, routes, skeletons } = device.documents;
  const deletedDocuments = keepConfiguration ? [themes, templates] : [themes, templates, routes, skeletons];
  return [
    ...deletedDocuments.map((documentStore) => documentStore.replace(new Map())),
    device.fileCache.deleteAllAndRefuseOlder(),
    clearPictureCaches(),
    device.loadPhone().then(({ files }) => files.abortDownloadsAndDeleteAll()),
  ];
}

function clearTabData({ device: { tabStore }, templates, engine }: AppServices): void {
  for (const key of tabStore.keys()) tabStore.remove(key);
  templates.length = 0;
  engine.states.forgetAllStates();
}

/**
 * Deletes all settings except those whose key starts with "persistent:". With `keepConfiguration`, the app's
 * configuration stays, too.
 */
export function clearSettings(store: KeyValueStore, { keepConfiguration = false } = {}): void {
  for (const key of store.keys()) {
    const isKept = key.startsWith('persistent:') || (keepConfiguration && configurationKeys.has(key));
    if (!isKept) store.remove(key);
  }
}

const configurationKeys: ReadonlySet<string> = new Set([
  ...routeSettingKeys,
  'supported_countries',
  'supported_languages',
  'resource_version',
]);
