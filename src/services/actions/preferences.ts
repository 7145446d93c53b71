import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { isSecret } from '../../platform/settings';
import { listIn } from '../listIn';
import { type ActionRequest, type AppParts, isOn } from './handler';
import { fetchOrReload, reloadPage } from './loading';

/** Stores one choice of the shopper. */
export async function savePreference(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { key, value, shouldUpdate } = request.parameters ?? {};
  if (key === undefined || value === undefined) return emptyResult;
  if (!isSecret(key)) app.device.store.write(key, value);
  return isOn(shouldUpdate) ? reloadPage(request, app) : emptyResult;
}

/** Stores each parameter under its own key, or all of them as one text under the key that "zipName" gives. */
export async function savePreferences(request: ActionRequest, app: AppParts): Promise<undefined> {
  const { parameters = {}, secretKeys = [] } = request;
  const { device, navigation, runOnPage } = app;
  const { shouldUpdate, closePage, zipName, contextId, url, type, ...preferences } = parameters;
  // The page's other values come along, hidden ones too. Those are never stored.
  const stored = Object.entries(preferences).filter(([key]) => !secretKeys.includes(key));
  if (zipName === undefined) {
    for (const [key, value] of stored.filter(([name]) => !isSecret(name))) {
      if (value === '') device.store.remove(key);
      else device.store.write(key, value);
    }
  } else if (!isSecret(zipName)) {
    device.store.write(zipName, JSON.stringify(Object.fromEntries(stored)));
  }
  if (isOn(closePage)) navigation.back();
  if (isOn(preferences.invalidateStack)) navigation.invalidate({ keepTop: false });
  if (!isOn(shouldUpdate)) return;
  const update = { skeleton: 'spinner', ...preferences };
  setTimeout(() => runOnPage({ action: 'action:fetch_or_reload', type: '', parameters: update }), 500);
}

/** Stores the point of contact that the shopper has chosen. Every page depends on it, so all of them load again. */
export async function saveSelectedPoc(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { pocId } = request.parameters ?? {};
  if (pocId === undefined) return emptyResult;
  app.device.store.write('poc_id', pocId);
  app.navigation.invalidate({ keepTop: false });
  app.outside().then((services) => services?.identify(), app.report);
  return fetchOrReload(request, app);
}

/** Sets a value in every state whose id begins with the prefix. */
export async function changeReactionValues({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { contextIdPrefix, path, value, type, args } = parameters;
  if (!contextIdPrefix || !path || !value || !type) return;
  const ids = app.engine.states.all().flatMap(({ id }) => (id?.startsWith(contextIdPrefix) ? id : []));
  const expression = { operation: 'set', value, args: listIn(args) } as const;
  app.engine.applyReactions(ids.map((targetId) => ({ targetId, path, expression })));
}
