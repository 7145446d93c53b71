import { type SectionName, settingForApp } from '../configuration/sections';
import { readTrackingAnswer } from '../consent/permissions';
import type { OutsideDependencies } from './dependencies';
import type { Incidents } from './incidents';
import type { OutsideServices } from './outsideServices';

/**
 * Returns a function that loads the outside services, which don't belong to the shop. They are loaded after the first
 * page, and only if at least one of them may receive data. Otherwise the function resolves to undefined.
 */
export function lazyOutsideServices(
  parts: () => OutsideDependencies & { readonly lifecycle: { readonly firstPageShown: Promise<void> } },
  incidents: Incidents,
) {
  let loading: Promise<OutsideServices> | undefined;
  return async (): Promise<OutsideServices | undefined> => {
    const app = parts();
    await app.lifecycle.firstPageShown;
    if (!loading && !(await isAnyoneAllowed(app))) {
      incidents.setListener(undefined);
      return undefined;
    }
    loading ??= import('./outsideServices').then(({ OutsideServices }) => new OutsideServices(app, incidents));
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
async function isAnyoneAllowed({ device, sections }: OutsideDependencies): Promise<boolean> {
  if (readTrackingAnswer(device.store) === 'enabled') return true;
  const read = (name: SectionName) => sections.readFresh(name);
  const told = await Promise.all([read('analytics'), read('notification'), read('marketing_analytics')]);
  const risk = await read('fraud_detection');
  return (
    told.some((section) => section.shouldTrackAllEvents === true || section.identifyAsTransactional === true) ||
    (risk.privacyConsentRequired !== true && settingForApp(risk, 'api_key') !== undefined)
  );
}
