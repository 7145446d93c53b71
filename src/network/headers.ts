import { randomId } from '../platform/randomId';
import { installationId } from '../platform/settings';
import { mayKnowShopper } from './ownBackend';
import type { NetworkParts, OutgoingRequest } from './parts';

/** Headers that only the shop's own backend may see. */
const secrets = ['x-token', 'x-token-type', 'x-device-token'];

/** The headers by which the backend knows who asks, and from which page. The content type comes from the body. */
export async function requestHeaders(
  { address, from }: Pick<OutgoingRequest, 'address' | 'from'>,
  parts: NetworkParts,
): Promise<Headers> {
  const { app } = parts;
  const { store } = parts.device;
  const { current = '/', previous = '/', mediaSource = 'organic' } = parts.pages(from);
  const values: Record<string, string | undefined> = {
    'x-app-request-trace-id': randomId(),
    'x-package-name': app.packageName,
    'x-os': app.os,
    'x-app-version': app.version,
    'x-previous-page': previous,
    'x-current-page': current,
    'x-device-id': installationId(store),
    accept: 'application/json',
    'x-get-keys': 'false',
    'x-media-source-attribution': mediaSource,
    'x-poc-id': store.read('poc_id'),
    ...(await parts.headers()),
    ...storedHeaders(parts),
    'x-dismiss-update-date': store.read('dismiss_update_date'),
  };

  const headers = new Headers();
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined) setIfPossible(headers, name, value);
  }
  if (address.href === parts.settings().configurationAddress) {
    const personal = [...headers.keys()].filter((name) => /^(x-poc-id|x-segment-id|track-.*)$/.test(name));
    for (const name of personal) headers.delete(name);
  }
  const found = secrets.filter((name) => headers.has(name));
  const isTrusted = found.length === 0 || (await mayKnowShopper(address, parts));
  if (!isTrusted) for (const name of found) headers.delete(name);
  return headers;
}

/** For those who needn't know who asks. */
export const plainHeaders = new Headers({ accept: 'application/json' });

/** Settings whose keys begin with "x-" are headers. */
function storedHeaders({ device: { store } }: NetworkParts): Record<string, string | undefined> {
  const keys = store.keys().filter((key) => /^(persistent:)?x-/.test(key));
  return Object.fromEntries(keys.map((key) => [key.replace('persistent:', ''), store.read(key)]));
}

/** One setting that can't stand in a header must not stop every request. */
function setIfPossible(headers: Headers, name: string, value: string): void {
  try {
    headers.set(name, value);
  } catch {
    // Not a header's name or text.
  }
}
