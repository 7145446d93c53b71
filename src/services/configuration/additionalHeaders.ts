import type { Texts } from '../../network/dependencies';
import type { Device } from '../../platform/device';
import { isMap } from '../../records/codecs';
import { isPurposeAllowedNow } from '../consent/permissions';
import {
  createTraceparent,
  deviceRiskKey,
  emptyAnalyticsContext,
  ensureAnonymousIdIfAllowed,
} from '../outside/identifiers';
import { DeviceToken } from './deviceToken';
import type { DeveloperChoice } from './networkSettings';
import type { SettingsSections } from './sections';

interface Dependencies {
  readonly sections: Pick<SettingsSections, 'readAfterDueRefresh' | 'readNowAndRefreshIfOutdated'>;
  readonly device: Device;
  readonly developerChoice: DeveloperChoice | undefined;
  readonly report: (error: unknown) => void;
}

/**
 * Returns a function that creates the additional headers for a request to the shop's backend, such as a device token.
 * The settings from the backend (`sections`) decide which headers are needed.
 */
export function createDeviceAndAnalyticsHeaderGetter(dependencies: Dependencies): () => Promise<Texts> {
  const { sections, device, developerChoice } = dependencies;
  const getDeviceToken = createDeviceTokenGetter(dependencies);
  const getAnalyticsContext = createContextGetter(dependencies);
  return async () => {
    const token = await getDeviceToken();
    const context =
      sections.readNowAndRefreshIfOutdated('analytics').sendContext === true && (await getAnalyticsContext());
    const anonymousId = ensureAnonymousIdIfAllowed(dependencies);
    const riskId = device.tabStore.read(deviceRiskKey);
    return {
      ...(context && { 'x-analytics-context': context }),
      ...(developerChoice?.serviceId && { 'x-service-id': developerChoice.serviceId }),
      ...(token && { 'x-device-token': token }),
      ...(anonymousId && { 'x-segment-id': anonymousId }),
      ...(riskId && { 'x-fraud-detection-id': riskId }),
      ...(isPurposeAllowedNow('performance', dependencies) && { traceparent: createTraceparent() }),
      ...consentHeaders(dependencies),
    };
  };
}

/**
 * Creates a getter for the token that identifies the phone to the backend. The token can only be signed when the
 * security settings have loaded. Until then, the getter returns undefined, and requests are sent without a token.
 */
function createDeviceTokenGetter({ sections, device, report }: Dependencies) {
  const deviceToken = new DeviceToken(device, report);
  // Signing takes long on a cheap phone, so a token is signed as soon as the settings have arrived. Requests reuse this
  // token.
  const settings = sections.readAfterDueRefresh('security');
  settings.then((section) => deviceToken.signOrReuseTokenIfRequired(section)).catch(report);
  return () => deviceToken.signOrReuseTokenIfRequired(sections.readNowAndRefreshIfOutdated('security')).catch(report);
}

/**
 * Creates a getter for the analytics context. If the shopper doesn't allow analytics, the context is empty. Otherwise
 * the context is created once and then reused, because requests that are sent while the app closes can't wait for a new
 * one.
 */
function createContextGetter({ device, sections }: Dependencies): () => Promise<string> {
  let context: Promise<string> | undefined;
  return async () => {
    if (!isPurposeAllowedNow('targeting', { device, sections })) return emptyAnalyticsContext;
    context ??= import('../outside/context').then((code) => code.encodeAnalyticsContext(device));
    // If the code can't be loaded, forget the failed promise, so that the next request loads the code again.
    context.catch(() => {
      context = undefined;
    });
    return context;
  };
}

/**
 * Returns one header for each purpose for which data may be used. For example, "track-targeting: true" means that the
 * shopper allows targeting.
 */
function consentHeaders({ device, sections }: Dependencies): Texts {
  const { categories } = sections.readNowAndRefreshIfOutdated('privacy_config');
  const purposes = isMap(categories) ? Object.keys(categories) : [];
  return Object.fromEntries(
    purposes.map((purpose) => [`track-${purpose}`, String(isPurposeAllowedNow(purpose, { device, sections }))]),
  );
}
