import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { routeSettingKeys } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { clearPictureCaches } from '../../platform/pictureCache';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import type { AppServices } from '../appServices';
import { markFirstPageShownAndStartServices } from '../start/afterFirstPage';
import { findFirstPathAndUpdateConfiguration } from '../start/findFirstPathAndUpdateConfiguration';
import { flushOutsideServices } from '../start/lifecycleEvents';

/** Deletes everything that belongs to the shopper, and returns to the first page. */
export async function signOutAndRestart(app: AppServices): Promise<ActionResult> {
  app.messages.hideAllNotices();
  closePages(app);
  await flushOutsideServices(app, { isSignOut: true });
  const isCleared = clearSession(app).then(() => true);
  if (!(await withTimeout(isCleared, timeLimits.signOut))) app.report(new Error('Clear repositories timeout'));
  return restart(app);
}

/**
 * Called after the shopper has signed out in another tab. That tab has already deleted the shopper's data on the phone,
 * so this tab only clears its own data and restarts.
 */
export async function clearTabAndRestartAfterSignOut(app: AppServices): Promise<ActionResult> {
  closePages(app);
  await flushOutsideServices(app);
  clearTab(app);
  return restart(app);
}

function closePages({ navigation }: AppServices): void {
  navigation.closeOverlays();
  navigation.bottomBarRoutes = [];
}

async function restart(app: AppServices): Promise<ActionResult> {
  const goTo = await findFirstPathAndUpdateConfiguration(app);
  markFirstPageShownAndStartServices(app);
  return { ...emptyResult, goTo };
}

/** Deletes the shopper's tokens, settings and everything else that is stored for them. Never rejects. */
export async function clearSession(app: AppServices, { keepConfiguration = false } = {}): Promise<void> {
  const { session, device, report } = app;
  // This call first reads from the settings whether anybody is signed in, so it starts before they are cleared. The
  // tokens themselves are deleted while the other steps run.
  const deletingTokens = session.revokeAndDeleteTokensIfAny();
  // Nothing is awaited up to here. If the shopper signs in again at once, these two lines have already run, and can't
  // delete the settings of the new session.
  clearTab(app);
  clearAllButPersistentSettings(device.store, { keepConfiguration });
  await clearStoragesAndPausePush(app, keepConfiguration);
  const wasSignedIn = await deletingTokens.catch(report);
  // This setting keeps the consent banner from appearing right after the sign-out.
  if (wasSignedIn) device.store.write('runNextExecution', 'true');
}

/** Clears everything but the settings and the tokens. If one step fails, the others still run. */
async function clearStoragesAndPausePush(app: AppServices, keepConfiguration: boolean): Promise<void> {
  const { fileCache, documents } = app.device;
  const shopperDocuments = [documents.themes, documents.templates];
  const configurationDocuments = keepConfiguration ? [] : [documents.routes, documents.skeletons];
  const results = await Promise.allSettled([
    fileCache.deleteAllAndRefuseOlder(),
    clearPictureCaches(),
    ...[...shopperDocuments, ...configurationDocuments].map((documentStore) => documentStore.replace(new Map())),
    app.device.loadPhone().then(({ files }) => files.abortDownloadsAndDeleteAll()),
    import('../actions/push').then(({ pausePushAndCloseNotificationsUnlessShopKeepsThem }) =>
      pausePushAndCloseNotificationsUnlessShopKeepsThem(app),
    ),
    import('../consent/choices').then(({ deleteSentContactChoices }) => deleteSentContactChoices(app.device.secrets)),
  ]);
  for (const result of results) if (result.status === 'rejected') app.report(result.reason);
}

function clearTab({ device: { tabStore }, templates, engine }: AppServices): void {
  for (const key of tabStore.keys()) tabStore.remove(key);
  templates.length = 0;
  engine.states.clearAllStates();
}

/** Deletes the settings that the shopper has chosen, or that the backend has stored for them. */
export function clearAllButPersistentSettings(store: KeyValueStore, { keepConfiguration = false } = {}): void {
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
