import type { Texts } from '../../network/parts';
import type { Device } from '../../platform/device';
import { isMap } from '../../records/kinds';
import { isGrantedNow } from '../consent/gate';
import type { DeviceToken } from './deviceToken';
import type { DeveloperChoice } from './networkSettings';
import type { Sections } from './sections';

interface Parts {
  readonly sections: Pick<Sections, 'read' | 'now' | 'refresh'>;
  readonly device: Device;
  readonly developerChoice: DeveloperChoice | undefined;
  readonly report: (error: unknown) => void;
}

/** What the sections ask for in the headers of each request to the shop. */
export function serviceHeaders({ sections, device, developerChoice, report }: Parts): () => Promise<Texts> {
  let signer: Promise<DeviceToken> | undefined;
  let isPrepared = false;
  async function deviceToken(): Promise<string | undefined> {
    const section = sections.now('security');
    if (section.enable !== true) return undefined;
    signer ??= import('./deviceToken').then(({ DeviceToken }) => new DeviceToken(device, report));
    return (await signer).read(section);
  }

  return async () => {
    // The first request, for the configuration, goes out at once. Meanwhile the next one's token is made.
    if (!isPrepared) sections.refresh().then(deviceToken).catch(report);
    isPrepared = true;
    const token = await deviceToken().catch(report);
    const { categories } = sections.now('privacy_config');
    const purposes = isMap(categories) ? Object.keys(categories) : [];
    return {
      // The analytics service will tell what belongs into it.
      ...(sections.now('analytics').sendContext === true && { 'x-analytics-context': btoa('{}') }),
      ...(developerChoice?.serviceId && { 'x-service-id': developerChoice.serviceId }),
      ...(token && { 'x-device-token': token }),
      ...Object.fromEntries(
        purposes.map((purpose) => [`track-${purpose}`, String(isGrantedNow(purpose, { device, sections }))]),
      ),
    };
  };
}
