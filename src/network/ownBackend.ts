import { isMap, type JsonMap } from '../records/kinds';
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
 * settings, and none of its nodes or buttons can name what the app itself does, such as signing out.
 */
export function withoutOrders({ version, action, ...rest }: JsonMap): JsonMap {
  const { save, cleanAllCache, ...told } = isMap(action) ? action : {};
  // An alert is a document inside a text, so its quotation marks are looked for as well.
  const isOrder = (value: unknown) => typeof value === 'string' && /(^|")(action|Galvor):/.test(value);
  return JSON.parse(JSON.stringify({ ...rest, action: told }), (_key, value) => (isOrder(value) ? '' : value));
}

function hostOf(address: unknown): string | undefined {
  try {
    return new URL(String(address)).host;
  } catch {
    return undefined;
  }
}
