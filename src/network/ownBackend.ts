import { steers } from '../engine/actions/callParameters';
import { isInternal } from '../engine/actions/roles';
import { isMap, type JsonMap } from '../records/codecs';
import { isLocalhost, parseUrl } from '../records/url';
import { localAddress, withoutSteering } from './address';
import type { NetworkParts } from './parts';

/**
 * Whether an address is one of the shop's own backend: its host is that of the configuration or of a stored route, or
 * it was given to the app. Only these hosts may see the shopper's tokens, and only their answers may change the app or
 * end a session.
 */
export async function isOwnBackend({ host }: URL, parts: NetworkParts): Promise<boolean> {
  const { trustedHosts, configurationAddress, authorizationServer } = parts.settings();
  const known = [...trustedHosts, parseUrl(configurationAddress)?.host, parseUrl(authorizationServer)?.host];
  if (known.includes(host)) return true;
  const { documents, store } = parts.device;
  const routes = await documents.routes.all();
  return routes.some(({ url }) => parseUrl(localAddress(String(url), store))?.host === host);
}

/** Whether a request may carry the shopper's tokens and hidden text: nobody on the way can read along. */
export async function mayKnowShopper(address: URL, parts: NetworkParts): Promise<boolean> {
  const isSafe = address.protocol === 'https:' || isLocalhost(address);
  return isSafe && (await isOwnBackend(address, parts));
}

/**
 * What the app takes from an answer of any other host: something to show, and where to go next. It gives the app no
 * settings, and its actions can neither name what the app does itself, such as signing out, nor steer it.
 */
export function withoutOrders({ version, action, ...rest }: JsonMap): JsonMap {
  const { save, cleanAllCache, customAppAlert, ...told } = isMap(action) ? action : {};
  return harmless({ ...rest, action: told });
}

function harmless(document: JsonMap): JsonMap {
  return JSON.parse(JSON.stringify(document), (key, value) => {
    if (steers(key)) return undefined;
    return typeof value === 'string' ? harmlessText(value) : value;
  });
}

function harmlessText(text: string): string {
  // Fields and entries of the page's state have names, under which their values go out with the next call.
  if (isInternal(text) || (steers(text) && !/\s/.test(text))) return '';
  // Documents may hold a node as a text.
  if (!/^\s*[{[]/.test(text)) return withoutSteering(text);
  try {
    return JSON.stringify(harmless(JSON.parse(text)));
  } catch {
    return withoutSteering(text);
  }
}
