import { isInternal, steers } from '../engine/actions/call';
import { isMap, type JsonMap } from '../records/kinds';
import { withoutSteering } from './address';
import type { NetworkParts } from './parts';

/**
 * Whether an address is one of the shop's own backend: its host is that of the configuration or of a stored route, or
 * it was given to the app. Only these hosts may see the shopper's tokens, and only their answers may change the app or
 * end a session.
 */
export async function isOwnBackend({ host }: URL, parts: NetworkParts): Promise<boolean> {
  if (parts.trustedHosts.includes(host) || hostOf(parts.configurationAddress) === host) return true;
  const routes = await parts.device.documents.routes.all();
  return routes.some(({ url }) => hostOf(url) === host);
}

/**
 * What the app takes from an answer of any other host: something to show, and where to go next. It gives the app no
 * settings, and its actions can neither name what the app does itself, such as signing out, nor steer it.
 */
export function withoutOrders({ version, action, ...rest }: JsonMap): JsonMap {
  // An alert is a document inside a text, which nobody has looked through.
  const { save, cleanAllCache, customAppAlert, ...told } = isMap(action) ? action : {};
  return JSON.parse(JSON.stringify({ ...rest, action: told }), (key, value) => {
    if (steers(key)) return undefined;
    if (typeof value !== 'string') return value;
    return isInternal(value) ? '' : withoutSteering(value);
  });
}

function hostOf(address: unknown): string | undefined {
  try {
    return new URL(String(address)).host;
  } catch {
    return undefined;
  }
}
