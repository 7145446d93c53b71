import { type SectionName, settingForApp } from '../configuration/sections';
import { readTrackingAnswer } from '../consent/permissions';
import type { OutsideDependencies } from './dependencies';
import type { Incidents } from './incidents';
import type { OutsideServices } from './outsideServices';

/**
 * The way to the services that do not belong to the shop. Their code loads after the first page, and only when they may
 * hear anything at all; until then there are none.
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

/** The shopper lets others know, or the shop has decided that some of it needs no consent. */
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
