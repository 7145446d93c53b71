import { type SectionName, settingOfApp } from '../configuration/sections';
import { trackingAnswer } from '../consent/gate';
import type { Incidents } from './incidents';
import type { OutsideServices } from './outside';
import type { OutsideParts } from './parts';

/**
 * The way to the services that do not belong to the shop. Their code loads after the first page, and only when they may
 * hear anything at all; until then there are none.
 */
export function outsideDoor(
  parts: () => OutsideParts & { readonly life: { readonly calm: Promise<void> } },
  incidents: Incidents,
) {
  let loading: Promise<OutsideServices> | undefined;
  return async (): Promise<OutsideServices | undefined> => {
    const app = parts();
    await app.life.calm;
    if (!loading && !(await isAnyoneAllowed(app))) {
      incidents.follow(undefined);
      return undefined;
    }
    loading ??= import('./outside').then(({ OutsideServices }) => new OutsideServices(app, incidents));
    loading.catch(() => {
      loading = undefined;
    });
    return loading;
  };
}

/** The shopper lets others know, or the shop has decided that some of it needs no consent. */
async function isAnyoneAllowed({ device, sections }: OutsideParts): Promise<boolean> {
  if (trackingAnswer(device.store) === 'enabled') return true;
  const read = (name: SectionName) => sections.read(name);
  const told = await Promise.all([read('analytics'), read('notification'), read('marketing_analytics')]);
  const risk = await read('fraud_detection');
  return (
    told.some((section) => section.shouldTrackAllEvents === true || section.identifyAsTransactional === true) ||
    (risk.privacyConsentRequired !== true && settingOfApp(risk, 'api_key') !== undefined)
  );
}
