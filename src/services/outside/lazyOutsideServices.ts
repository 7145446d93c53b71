import { readSettingForOsAndApp, type SectionName } from '../configuration/sections';
import { readTrackingAnswer } from '../consent/permissions';
import type { OutsideDependencies } from './dependencies';
import type { Incidents } from './incidents';
import type { OutsideServices } from './outsideServices';

/**
 * Returns a function that loads the third-party services after the first page has opened. If none of them may receive
 * data, nothing is loaded, and the function resolves to undefined.
 */
export function createOutsideServicesLoader(
  dependencies: () => OutsideDependencies & { readonly lifecycle: { readonly firstPageShown: Promise<void> } },
  incidents: Incidents,
): () => Promise<OutsideServices | undefined> {
  let loading: Promise<OutsideServices> | undefined;
  return async () => {
    const app = dependencies();
    await app.lifecycle.firstPageShown;
    if (!loading && !(await isAnyServiceAllowed(app))) {
      // The errors that were recorded for the monitoring service are discarded.
      incidents.setListener(undefined);
      return undefined;
    }
    loading ??= import('./outsideServices').then(({ OutsideServices }) => new OutsideServices(app, incidents));
    // If the code can't be loaded, the next call tries again.
    loading.catch(() => {
      loading = undefined;
    });
    return loading;
  };
}

/**
 * Whether at least one service may receive data: the shopper allows tracking, or the shop's settings allow some data
 * without consent.
 */
async function isAnyServiceAllowed({ device, sections }: OutsideDependencies): Promise<boolean> {
  if (readTrackingAnswer(device.store) === 'enabled') return true;
  const names: readonly SectionName[] = ['analytics', 'notification', 'marketing_analytics'];
  const settings = await Promise.all(names.map((name) => sections.readAfterDueRefresh(name)));
  const needsNoConsent = settings.some(
    ({ shouldTrackAllEvents, identifyAsTransactional }) =>
      shouldTrackAllEvents === true || identifyAsTransactional === true,
  );
  if (needsNoConsent) return true;
  const fraudDetection = await sections.readAfterDueRefresh('fraud_detection');
  const isFraudDetectionUsed = readSettingForOsAndApp(fraudDetection, 'api_key') !== undefined;
  return isFraudDetectionUsed && fraudDetection.privacyConsentRequired !== true;
}
