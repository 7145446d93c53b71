import { unsentConsentKey } from '../../platform/settings';
import type { AppServices } from '../appServices';

/** Sends the choices that wait. Shoppers who have none load nothing for it. */
export async function sendUnsentChoices(app: AppServices): Promise<void> {
  if (app.device.store.read(unsentConsentKey)) await (await import('./consent')).sendChoices(app);
}
