import { trackingAnswer } from '../consent/gate';
import { askInTurn } from '../consent/questions';
import { trackingTray } from '../pages/builtInPages';
import type { AppParts } from './handler';

/** Asks whether the app may tell others what the shopper does in it. */
export function askForTracking({ device, runOnPage }: AppParts): undefined {
  const alertPayload = JSON.stringify(trackingTray(device.store));
  runOnPage({ action: 'action:show_custom_alert', type: 'get', parameters: { alertPayload } });
}

/** Asks everybody once. */
export function askForFirstAnswer(app: AppParts): Promise<void> {
  const isDue = () => trackingAnswer(app.device.store) === 'notSet';
  return askInTurn({ id: 'tracking', isDue, show: () => askForTracking(app) }, app);
}
