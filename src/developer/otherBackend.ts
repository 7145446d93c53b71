import type { ActionResult } from '../engine/actions/response';
import type { ActionRequest, AppParts } from '../services/actions/handler';
import type { DeveloperChoice } from '../services/configuration/networkSettings';
import { signOut } from '../services/session/signOut';

/** Starts over with the configuration at another address, until the app is closed. */
export async function useOtherBackend(
  { parameters = {} }: ActionRequest,
  app: AppParts,
  choice: DeveloperChoice,
): Promise<ActionResult | undefined> {
  const { newUrl = '', header = '' } = parameters;
  const address = newUrl.trim();
  if (!/^https?:\/\/\w/.test(address)) {
    app.messages.show({ type: 'banner', style: 'error', message: `"${address}" is no web address.` });
    return undefined;
  }
  // The object is changed in place, because the developer tools hold the same one. A new object
  // would never reach them.
  Object.assign(choice, { configurationAddress: address, serviceId: header });
  return signOut({}, app);
}
