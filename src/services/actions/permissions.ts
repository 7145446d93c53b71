import { type ActionResult, emptyResult } from '../../engine/actions/response';
import type { Texts } from '../../network/parts';
import type { ActionRequest, AppParts } from './handler';

/** Asks the shopper for what a page needs, and fails when one thing is refused. */
export async function requestPermission(
  { parameters = {} }: ActionRequest,
  app: AppParts,
): Promise<ActionResult | undefined> {
  const { permissionList } = parameters;
  if (permissionList === undefined) return undefined;
  return { ...emptyResult, failed: !(await askForPermissions(permissionList.split(','), parameters, app)) };
}

/**
 * Whether all of these are permitted, after asking for each. When one is refused, the page's words say what that means.
 * They have no button: a browser can't open the phone's settings.
 */
export async function askForPermissions(names: readonly string[], texts: Texts, app: AppParts): Promise<boolean> {
  const { isPermitted, askForPermission } = await app.device.phone();
  const permitted = await Promise.all(names.map(isPermitted));
  if (permitted.every(Boolean)) return true;
  let areAllGiven = true;
  for (const name of names) areAllGiven = (await app.life.whileAsking(() => askForPermission(name))) && areAllGiven;
  const { permissionDeniedMessage: message, permissionDeniedActionLabel: label } = texts;
  if (!areAllGiven && message && label) app.messages.show({ type: 'banner', style: 'error', message });
  return areAllGiven;
}
