import { type ActionResult, emptyResult, unansweredResult } from '../../engine/actions/response';
import { chooseAll, showBanner, showBannerIfNeeded, showPreferences } from '../consent/consent';
import { keepTrackingAnswer, trackingAnswer } from '../consent/gate';
import { nextPage, quietMoment } from '../consent/quietMoment';
import { trackingTray } from '../pages/builtInPages';
import { type ActionRequest, type AppParts, isOn } from './handler';

/** Asks whether the app may tell others what the shopper does in it, also those who have answered before. */
export async function askForTracking(_: ActionRequest, { device, runOnPage }: AppParts): Promise<undefined> {
  const alertPayload = JSON.stringify(trackingTray(device.store));
  runOnPage({ action: 'action:show_custom_alert', type: 'get', parameters: { alertPayload } });
}

/** Asks everybody once. */
export async function askForFirstAnswer(app: AppParts): Promise<void> {
  await quietMoment(app);
  if (trackingAnswer(app.device.store) === 'notSet') await askForTracking({}, app);
}

/** The answer to that question. */
export async function answerTracking({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { device, navigation, consentChanges, report } = app;
  const before = trackingAnswer(device.store);
  keepTrackingAnswer(device.store, parameters.enabled ?? '');
  navigation.closeOverlays();
  if (trackingAnswer(device.store) === before) return;
  consentChanges.tell();
  // Whoever was asked by the app sees the shop before the next question. Whoever has a change of mind goes on at once.
  const isAskedFor = before !== 'notSet';
  const moment = isAskedFor ? Promise.resolve() : nextPage(navigation);
  moment.then(() => showBannerIfNeeded(app, isAskedFor)).catch(report);
}

export function changeConsent(_: ActionRequest, app: AppParts): Promise<ActionResult> {
  return answered(showBanner(app), app);
}

export function changePreferences(_: ActionRequest, app: AppParts): Promise<ActionResult> {
  return answered(showPreferences(app), app);
}

/** Whoever wants to choose hears when the consent service can't be reached. */
async function answered(showing: Promise<unknown>, { report }: AppParts): Promise<ActionResult> {
  try {
    await showing;
    return emptyResult;
  } catch (error) {
    report(error);
    return unansweredResult;
  }
}

/** Consents to all ways to be reached, or to none, and closes the page that asked. */
export async function chooseAllPreferences({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  chooseAll(isOn(parameters.enabled), app).catch(app.report);
  app.navigation.back();
}
