import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { signOut } from '../session/signOut';
import type { ActionRequest, AppParts } from './handler';

/** Starts over with the configuration at another address, until the app is closed. Only developers can do that. */
export async function useOtherBackend({ parameters = {} }: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { newUrl = '', header = '' } = parameters;
  if (!app.developerChoice || !/^https?:\/\/\w/.test(newUrl.trim())) return emptyResult;
  Object.assign(app.developerChoice, { configurationAddress: newUrl.trim(), serviceId: header });
  return signOut({}, app);
}
