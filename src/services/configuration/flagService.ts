import { appInfo } from '../../platform/appInfo';
import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import { getInstallationId, readLocaleIfStored } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import { isMap, type JsonMap, map, mapOf, type Report } from '../../records/codecs';
import { record } from '../../records/record';

interface FlagRequest {
  readonly settings: Pick<BuildSettings, 'flagServiceUrl' | 'flagKey'>;
  readonly device: Pick<Device, 'store' | 'systemVersion'>;
  readonly flags: readonly string[];
  readonly report: Report;
}

/**
 * Requests the settings that the flag service has for this phone and its country. The result has one map of settings
 * for each flag. Flags that the service doesn't know are left out.
 */
export async function fetchFlags({ settings, device, flags, report }: FlagRequest): Promise<Record<string, JsonMap>> {
  const response = await fetch(settings.flagServiceUrl, {
    method: 'POST',
    // Browsers send a form to another host without a CORS preflight request.
    body: new URLSearchParams({
      sdkKey: settings.flagKey,
      userId: getInstallationId(device.store),
      keys: flags.join(','),
      country: readLocaleIfStored(device.store).country ?? '',
      os: appInfo.os,
      os_version: await device.systemVersion(),
      app_version: appInfo.version,
      package_name: appInfo.packageName,
    }),
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(timeLimits.settings),
  });
  return readFlags(response, flags, report);
}

/** Reads the settings for these flags from a response. Throws an error if it doesn't come from the flag service. */
async function readFlags(
  response: Response,
  flags: readonly string[],
  report: Report,
): Promise<Record<string, JsonMap>> {
  if (!response.ok)
    throw new Error(`The flag service (VITE_FLAG_SERVICE) responded with the status ${response.status}.`);
  // The browser's own error message would quote the broken JSON, which can contain secret keys.
  const document: unknown = await response.json().catch(() => undefined);
  const decisions = isMap(document) ? mapOf(Decision).read(document, report) : {};
  const knownFlags = flags.filter((flag) => Object.hasOwn(decisions, flag));
  // A response without any of the requested flags comes from somewhere else, such as the sign-in page of a hotel's
  // network.
  if (knownFlags.length === 0)
    throw new Error('The response of the flag service (VITE_FLAG_SERVICE) has none of the requested sections.');
  return Object.fromEntries(knownFlags.map((flag) => [flag, decisions[flag]?.variables[flag] ?? {}]));
}

const Decision = record('Decision', { variables: mapOf(map)({}) });
