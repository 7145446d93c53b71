import { trackingTray } from '../pages/builtInPages';
import type { AppParts } from '../parts';
import { trackingAnswer } from './gate';
import { askInTurn } from './questions';

/** Asks whether the app may tell others what the shopper does in it. */
export function askForTracking({ runOnPage }: AppParts): undefined {
  const alertPayload = JSON.stringify(trackingTray());
  runOnPage({ action: 'action:show_custom_alert', type: 'get', parameters: { alertPayload } });
}

/** Asks everybody once. */
export function askForFirstAnswer(app: AppParts): Promise<void> {
  const isDue = () => trackingAnswer(app.device.store) === 'notSet';
  return askInTurn({ id: 'tracking', isDue, show: () => askForTracking(app) }, app);
}
