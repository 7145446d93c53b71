import { unsentConsentKey } from '../../platform/settings';
import type { AppServices } from '../appServices';

/** Sends the unsent choices. If there are none, the code for this isn't loaded. */
export async function sendUnsentContactChoices(app: AppServices): Promise<void> {
  if (app.device.store.read(unsentConsentKey)) await (await import('./consent')).sendUnsentContactChoicesIfOnline(app);
}
