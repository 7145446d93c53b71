import { randomId } from '../platform/randomId';
import { installationId } from '../platform/settings';
import type { NetworkDependencies, OutgoingRequest } from './dependencies';
import { mayReceiveSecrets } from './ownBackend';

/** Headers that only the shop's own backend may receive. */
const secretHeaders = ['x-token', 'x-token-type', 'x-device-token'];

/**
 * Creates the headers that tell the backend about the phone, the app, the shopper and the current page. The browser
 * adds the content type.
 */
export async function requestHeaders(
  { url, fromPath }: Pick<OutgoingRequest, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
): Promise<Headers> {
  const { app } = dependencies;
  const { store } = dependencies.device;
  const { current = '/', previous = '/', mediaSource = 'organic' } = dependencies.pageInfo(fromPath);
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
    ...(await dependencies.extraHeaders()),
    ...headersFromSettings(dependencies),
    'x-dismiss-update-date': store.read('dismiss_update_date'),
  };

  const headers = new Headers();
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined) setIfValid(headers, name, value);
  }
  if (url.href === dependencies.settings().configurationUrl) {
    const personal = [...headers.keys()].filter((name) => /^(x-poc-id|x-segment-id|track-.*)$/.test(name));
    for (const name of personal) headers.delete(name);
  }
  const found = secretHeaders.filter((name) => headers.has(name));
  const isTrusted = found.length === 0 || (await mayReceiveSecrets(url, dependencies));
  if (!isTrusted) for (const name of found) headers.delete(name);
  return headers;
}

/** Headers for hosts other than the shop's backend. They say nothing about the shopper. */
export const anonymousHeaders = new Headers({ accept: 'application/json' });

/** Returns the settings that are sent as headers. Their keys begin with "x-" or "persistent:x-". */
function headersFromSettings({ device: { store } }: NetworkDependencies): Record<string, string | undefined> {
  const keys = store.keys().filter((key) => /^(persistent:)?x-/.test(key));
  return Object.fromEntries(keys.map((key) => [key.replace('persistent:', ''), store.read(key)]));
}

/**
 * Adds a header, or skips it if its name or value is invalid. The backend can store any setting as a header, and one
 * invalid setting would otherwise make every request fail.
 */
function setIfValid(headers: Headers, name: string, value: string): void {
  try {
    headers.set(name, value);
  } catch {
    // `set` throws an error if the name or the value is invalid.
  }
}
