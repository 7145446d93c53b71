import { randomUuid } from '../platform/randomUuid';
import { getInstallationId } from '../platform/settings';
import type { NetworkDependencies, OutgoingRequest } from './dependencies';
import { isSecureOwnBackend } from './ownBackend';

/**
 * Creates the headers that tell the backend about the phone, the app, the shopper and the current page. The browser
 * adds the content type.
 */
export async function createRequestHeaders(
  { url, fromPath }: Pick<OutgoingRequest, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
): Promise<Headers> {
  const headers = new Headers();
  for (const [name, value] of Object.entries(await collectHeaders(fromPath, dependencies))) {
    if (value !== undefined) trySetHeader(headers, name, value);
  }
  if (url.href === dependencies.settings().configurationUrl) removeHeaders(headers, personalHeaders);
  const hasSecrets = [...headers.keys()].some((name) => secretHeaders.test(name));
  if (hasSecrets && !(await isSecureOwnBackend(url, dependencies))) removeHeaders(headers, secretHeaders);
  return headers;
}

/** Headers that only the shop's own backend may receive. */
const secretHeaders = /^(x-token|x-token-type|x-device-token)$/;
/** Headers that are not sent with the request for the configuration. */
const personalHeaders = /^(x-poc-id|x-segment-id|track-.*)$/;

function removeHeaders(headers: Headers, names: RegExp): void {
  for (const name of [...headers.keys()]) if (names.test(name)) headers.delete(name);
}

async function collectHeaders(
  fromPath: string | undefined,
  dependencies: NetworkDependencies,
): Promise<Record<string, string | undefined>> {
  const { app } = dependencies;
  const { store } = dependencies.device;
  const { current = '/', previous = '/', mediaSource = 'organic' } = dependencies.pageInfo(fromPath);
  return {
    'x-app-request-trace-id': randomUuid(),
    'x-package-name': app.packageName,
    'x-os': app.os,
    'x-app-version': app.version,
    'x-previous-page': previous,
    'x-current-page': current,
    'x-device-id': getInstallationId(store),
    accept: 'application/json',
    'x-get-keys': 'false',
    'x-media-source-attribution': mediaSource,
    'x-poc-id': store.read('poc_id'),
    ...(await dependencies.extraHeaders()),
    ...readHeadersFromSettings(dependencies),
    'x-dismiss-update-date': store.read('dismiss_update_date'),
  };
}

/** Headers for hosts other than the shop's backend. They say nothing about the shopper. */
export const anonymousHeaders = new Headers({ accept: 'application/json' });

/** Returns the settings that are sent as headers. Their keys begin with "x-" or "persistent:x-". */
function readHeadersFromSettings({ device: { store } }: NetworkDependencies): Record<string, string | undefined> {
  const keys = store.keys().filter((key) => /^(persistent:)?x-/.test(key));
  return Object.fromEntries(keys.map((key) => [key.replace('persistent:', ''), store.read(key)]));
}

/**
 * Adds a header, or skips it if its name or value is invalid. The backend decides which settings are sent as headers,
 * and a single invalid one would otherwise make every request fail.
 */
function trySetHeader(headers: Headers, name: string, value: string): void {
  try {
    headers.set(name, value);
  } catch {
    // Ignores the error that `set` throws for an invalid name or value.
  }
}
