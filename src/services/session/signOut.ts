import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { routeSettingKeys } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { clearPictureCaches } from '../../platform/pictureCache';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import type { AppParts } from '../parts';
import { beginServices } from '../start/afterFirstPage';
import { launch } from '../start/launch';
import { finishTelling } from '../start/lifeEvents';

/** Forgets all that belongs to the shopper and starts over. */
export async function signOut(app: AppParts): Promise<ActionResult> {
  app.messages.hide();
  closePages(app);
  await finishTelling(app, true);
  const isCleared = clearSession(app).then(() => true);
  if (!(await withTimeout(isCleared, timeLimits.signOut))) app.report(new Error('Clear repositories timeout'));
  return startOver(app);
}

/** The shopper has signed out in another tab, which clears what the phone has of them. This one starts over, too. */
export async function followSignOut(app: AppParts): Promise<ActionResult> {
  closePages(app);
  await finishTelling(app);
  forgetInTab(app);
  return startOver(app);
}

function closePages({ navigation }: AppParts): void {
  navigation.closeOverlays();
  navigation.bottomBarRoutes = [];
}

async function startOver(app: AppParts): Promise<ActionResult> {
  const goTo = await launch(app);
  beginServices(app);
  return { ...emptyResult, goTo };
}

/** Removes what is stored for the shopper. It never fails. */
export async function clearSession(app: AppParts, { keepConfiguration = false } = {}): Promise<void> {
  const { report } = app;
  const { store, fileCache, documents } = app.device;
  const ending = app.session.end();
  // At once, so that nothing is lost that the next session writes.
  forgetInTab(app);
  clearSettings(store, keepConfiguration);
  const shoppers = [documents.themes, documents.templates];
  const stores = keepConfiguration ? shoppers : [...shoppers, documents.routes, documents.skeletons];
  const results = await Promise.allSettled([
    fileCache.clear(),
    clearPictureCaches(),
    ...stores.map((each) => each.replace(new Map())),
    app.device.loadPhone().then(({ files }) => files.clear()),
    import('../actions/push').then(({ endPush }) => endPush(app)),
    import('../consent/choices').then(({ forgetSavedChoices }) => forgetSavedChoices(app.device.secrets)),
  ]);
  for (const result of results) if (result.status === 'rejected') report(result.reason);
  if (await ending.catch(report)) store.write('runNextExecution', 'true');
}

function forgetInTab({ device: { tabStore }, templates, engine }: AppParts): void {
  for (const key of tabStore.keys()) tabStore.remove(key);
  templates.length = 0;
  engine.states.clear();
}

/** Removes what the shopper has chosen, or the backend has set for them. */
export function clearSettings(store: KeyValueStore, keepConfiguration: boolean): void {
  for (const key of store.keys()) {
    const lasts = key.startsWith('persistent:') || (keepConfiguration && configurationKeys.has(key));
    if (!lasts) store.remove(key);
  }
}

const configurationKeys: ReadonlySet<string> = new Set([
  ...routeSettingKeys,
  'supported_countries',
  'supported_languages',
  'resource_version',
]);
