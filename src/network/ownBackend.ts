import { isParameterForApp } from '../engine/actions/callParameters';
import { isAppActionUrl } from '../engine/actions/roles';
import { isMap, type JsonMap } from '../records/codecs';
import { isLocalhost, parseUrl } from '../records/url';
import type { NetworkDependencies } from './dependencies';
import { fillLocaleInUrl, removeControlParameters } from './urlTemplates';

/**
 * Whether an address is one of the shop's own backend: its host is that of the configuration or of a stored route, or
 * it was given to the app. Only these hosts may see the shopper's tokens, and only their answers may change the app or
 * end a session.
 */
export async function isOwnBackend({ host }: URL, dependencies: NetworkDependencies): Promise<boolean> {
  const { trustedHosts, configurationUrl, authorizationServerUrl } = dependencies.settings();
  const known = [...trustedHosts, parseUrl(configurationUrl)?.host, parseUrl(authorizationServerUrl)?.host];
  if (known.includes(host)) return true;
  const { documents, store } = dependencies.device;
  const routes = await documents.routes.getAll();
  return routes.some(({ url }) => parseUrl(fillLocaleInUrl(String(url), store))?.host === host);
}

/** Whether a request may carry the shopper's tokens and hidden text: nobody on the way can read along. */
export async function mayReceiveSecrets(address: URL, dependencies: NetworkDependencies): Promise<boolean> {
  const isSafe = address.protocol === 'https:' || isLocalhost(address);
  return isSafe && (await isOwnBackend(address, dependencies));
}

/**
 * What the app takes from an answer of any other host: something to show, and where to go next. It gives the app no
 * settings, and its actions can neither name what the app does itself, such as signing out, nor steer it.
 */
export function removeAppInstructions({ version, action, ...rest }: JsonMap): JsonMap {
  const { save, cleanAllCache, customAppAlert, ...told } = isMap(action) ? action : {};
  return removeControlValues({ ...rest, action: told });
}

function removeControlValues(document: JsonMap): JsonMap {
  return JSON.parse(JSON.stringify(document), (key, value) => {
    if (isParameterForApp(key)) return undefined;
    return typeof value === 'string' ? removeControlText(value) : value;
  });
}

function removeControlText(text: string): string {
  // Fields and entries of the page's state have names, under which their values go out with the next call.
  if (isAppActionUrl(text) || (isParameterForApp(text) && !/\s/.test(text))) return '';
  // Documents may hold a node as a text.
  if (!/^\s*[{[]/.test(text)) return removeControlParameters(text);
  try {
    return JSON.stringify(removeControlValues(JSON.parse(text)));
  } catch {
    return removeControlParameters(text);
  }
}
