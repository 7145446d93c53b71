import { unsentConsentKey } from '../../platform/settings';
import type { AppParts } from '../parts';

/** Sends the choices that wait. Shoppers who have none load nothing for it. */
export async function sendUnsentChoices(app: AppParts): Promise<void> {
  if (app.device.store.read(unsentConsentKey)) await (await import('./consent')).sendChoices(app);
}
