import { trackingAnswer } from '../consent/gate';
import { quietMoment } from '../consent/quietMoment';
import { trackingTray } from '../pages/builtInPages';
import type { AppParts } from './handler';

/** Asks whether the app may tell others what the shopper does in it. */
export function askForTracking({ device, runOnPage }: AppParts): undefined {
  const alertPayload = JSON.stringify(trackingTray(device.store));
  runOnPage({ action: 'action:show_custom_alert', type: 'get', parameters: { alertPayload } });
}

/** Asks everybody once. */
export async function askForFirstAnswer(app: AppParts): Promise<void> {
  await quietMoment(app);
  if (trackingAnswer(app.device.store) === 'notSet') askForTracking(app);
}
