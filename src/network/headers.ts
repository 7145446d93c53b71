import { randomId } from '../platform/randomId';
import { installationId } from '../platform/settings';
import { isOwnBackend } from './ownBackend';
import type { NetworkParts } from './parts';

/** Headers that make a request the shopper's own. */
const secrets = ['x-token', 'x-token-type', 'x-device-token'];

/** The headers by which the backend knows who asks, and from which page. The content type comes from the body. */
export async function requestHeaders(address: URL, parts: NetworkParts): Promise<Headers> {
  const { app } = parts;
  const { store } = parts.device;
  const { current = '/', previous = '/' } = parts.pages();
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
    'x-media-source-attribution': 'organic',
    'x-poc-id': store.read('poc_id'),
    ...(await parts.headers()),
    ...storedHeaders(parts),
    'x-dismiss-update-date': store.read('dismiss_update_date'),
  };

  const headers = new Headers();
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined) setIfPossible(headers, name, value);
  }
  if (address.href === parts.configurationAddress) {
    const personal = [...headers.keys()].filter((name) => /^(x-poc-id|x-segment-id|track-.*)$/.test(name));
    for (const name of personal) headers.delete(name);
  }
  if (hasSecrets(headers) && !(isSafe(address) && (await isOwnBackend(address, parts)))) return withoutSecrets(headers);
  return headers;
}

export function hasSecrets(headers: Headers): boolean {
  return secrets.some((name) => headers.has(name));
}

export function withoutSecrets(headers: Headers): Headers {
  return new Headers([...headers].filter(([name]) => !secrets.includes(name)));
}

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

/** Nobody on the way can read along. */
function isSafe({ protocol, hostname }: URL): boolean {
  return protocol === 'https:' || hostname === 'localhost';
}
