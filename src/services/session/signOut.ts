import { type ActionResult, emptyResult, OverlayMessage } from '../../engine/actions/response';
import { routeSettings } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { forgetPictures } from '../../platform/pictureCache';
import { inTime, timeLimits } from '../../platform/timeLimits';
import type { AppParts } from '../parts';
import { beginServices } from '../start/afterFirstPage';
import { launch } from '../start/launch';
import { finishTelling } from '../start/lifeEvents';

/** Forgets all that belongs to the shopper and starts over. */
export async function signOut(app: AppParts, message = ''): Promise<ActionResult> {
  const { navigation, messages, report } = app;
  navigation.closeOverlays();
  messages.hide();
  navigation.bottomBarRoutes = [];
  await finishTelling(app, true);
  const isCleared = clearSession(app).then(() => true);
  if (!(await inTime(isCleared, timeLimits.signOut))) report(new Error('Clear repositories timeout'));
  const goTo = await launch(app);
  beginServices(app);
  return { ...emptyResult, goTo, overlayMessage: OverlayMessage.read({ type: 'banner', message }) };
}

/** Removes what is stored for the shopper. It never fails. */
export async function clearSession(app: AppParts, { keepConfiguration = false } = {}): Promise<void> {
  const { templates, engine, report } = app;
  const { store, tab, cache, documents } = app.device;
  const ending = app.session.end();
  // At once, so that nothing is lost that the next session writes.
  for (const key of tab.keys()) tab.remove(key);
  clearSettings(store, keepConfiguration);
  templates.length = 0;
  engine.states.clear();
  const shoppers = [documents.themes, documents.templates];
  const stores = keepConfiguration ? shoppers : [...shoppers, documents.routes, documents.skeletons];
  const results = await Promise.allSettled([
    cache.clear(),
    forgetPictures(),
    ...stores.map((each) => each.replace(new Map())),
    app.device.phone().then(({ files }) => files.clear()),
    import('../actions/push').then(({ endPush }) => endPush(app)),
    import('../consent/choices').then(({ forgetSavedChoices }) => forgetSavedChoices(app.device.secrets)),
  ]);
  for (const result of results) if (result.status === 'rejected') report(result.reason);
  if (await ending.catch(report)) store.write('runNextExecution', 'true');
}

/** Removes what the shopper has chosen, or the backend has set for them. */
export function clearSettings(store: KeyValueStore, keepConfiguration: boolean): void {
  for (const key of store.keys()) {
    const lasts = key.startsWith('persistent:') || (keepConfiguration && configurationKeys.has(key));
    if (!lasts) store.remove(key);
  }
}

const configurationKeys: ReadonlySet<string> = new Set([
  ...routeSettings,
  'supported_countries',
  'supported_languages',
  'resource_version',
]);
