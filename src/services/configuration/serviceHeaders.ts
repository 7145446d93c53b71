import type { Texts } from '../../network/dependencies';
import type { Device } from '../../platform/device';
import { isMap } from '../../records/codecs';
import { isPurposeAllowedNow } from '../consent/permissions';
import { anonymousIdIfAllowed, createTraceparent, deviceRiskKey } from '../outside/identifiers';
import { DeviceToken } from './deviceToken';
import type { DeveloperChoice } from './networkSettings';
import type { Sections } from './sections';

interface Parts {
  readonly sections: Pick<Sections, 'readFresh' | 'readNow'>;
  readonly device: Device;
  readonly developerChoice: DeveloperChoice | undefined;
  readonly report: (error: unknown) => void;
}

/** Returns a function that creates the headers which the sections require for each request to the shop. */
export function serviceHeaders({ sections, device, developerChoice, report }: Parts): () => Promise<Texts> {
  const signer = new DeviceToken(device, report);
  let isPrepared = false;
  const deviceToken = async () => {
    const section = sections.readNow('security');
    return section.enable === true ? signer.getToken(section) : undefined;
  };

  /**
   * The analytics context is created once. It never changes, and a request that is sent while the app closes can't wait
   * for it.
   */
  let allowedContext: Promise<string> | undefined;
  async function context(): Promise<string> {
    if (!isPurposeAllowedNow('targeting', { device, sections })) return btoa('{}');
    allowedContext ??= import('../outside/context').then((code) => code.analyticsContextHeader({ device, sections }));
    allowedContext.catch(() => {
      allowedContext = undefined;
    });
    return allowedContext;
  }

  return async () => {
    // The first request, for the configuration, doesn't wait for a device token. The token for the next request is
    // created meanwhile.
    if (!isPrepared) sections.readFresh('security').then(deviceToken).catch(report);
    isPrepared = true;
    const token = await deviceToken().catch(report);
    const { categories } = sections.readNow('privacy_config');
    const purposes = isMap(categories) ? Object.keys(categories) : [];
    const segment = anonymousIdIfAllowed({ device, sections });
    const risk = device.tabStore.read(deviceRiskKey);
    return {
      ...(sections.readNow('analytics').sendContext === true && { 'x-analytics-context': await context() }),
      ...(developerChoice?.serviceId && { 'x-service-id': developerChoice.serviceId }),
      ...(token && { 'x-device-token': token }),
      ...(segment && { 'x-segment-id': segment }),
      ...(risk && { 'x-fraud-detection-id': risk }),
      ...(isPurposeAllowedNow('performance', { device, sections }) && { traceparent: createTraceparent() }),
      ...Object.fromEntries(
        purposes.map((purpose) => [`track-${purpose}`, String(isPurposeAllowedNow(purpose, { device, sections }))]),
      ),
    };
  };
}
