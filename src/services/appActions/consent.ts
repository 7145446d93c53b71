import { parameter } from '../../engine/actions/parameters';
import { type ActionResult, emptyResult, unansweredResult, unreachedResult } from '../../engine/actions/response';
import { hadNoAnswer } from '../../platform/connectivity';
import { action } from '../actions/action';
import { registerForPush } from '../actions/push';
import { chooseAll, showBanner, showBannerIfNeeded, showPreferences } from '../consent/consent';
import { keepTrackingAnswer, trackingAnswer } from '../consent/gate';
import { nextPage } from '../consent/questions';
import { askForTracking } from '../consent/trackingQuestion';
import type { AppParts } from '../parts';

/** What the shop may do with the shopper's data, and how it may reach them. */
export const actions = {
  /** Asks whether the app may tell others what the shopper does in it, also those who have answered before. */
  'action:change_tracking_permission': action({}, async (_, app) => askForTracking(app)),

  /** Keeps the answer to that question, and closes it. */
  'action:enable_tracking_permission': action(
    {
      /** "enabled" or "disabled". */
      enabled: parameter.text(''),
    },
    async ({ enabled }, app) => {
      const { device, navigation, consentChanges, report } = app;
      const before = trackingAnswer(device.store);
      keepTrackingAnswer(device.store, enabled);
      navigation.closeOverlays();
      if (trackingAnswer(device.store) === before) return;
      consentChanges.notify();
      // Whoever was asked by the app sees the shop before the next question. Whoever has a change of mind goes on at once.
      const isAskedFor = before !== 'notSet';
      const moment = isAskedFor ? Promise.resolve() : nextPage(navigation);
      moment.then(() => showBannerIfNeeded(app, isAskedFor)).catch(report);
    },
  ),

  /** Shows what the shopper lets the shop do with their data, to be changed. It fails when nobody knows what there is. */
  'action:change_privacy_permission': action({}, (_, app) => answered(showBanner(app), app)),

  /** Shows the ways in which the shop may reach the shopper, to be changed. Only those who are signed in have them. */
  'action:change_notification_channel_permission': action({}, (_, app) => answered(showPreferences(app), app)),

  /** Allows the shop all ways to reach the shopper, or none, and goes back to the page before this one. */
  'action:update_all_notification_preferences': action(
    {
      enabled: parameter.truth(false),
    },
    async ({ enabled }, app, { page }) => {
      await chooseAll(enabled, app);
      app.navigation.backFrom(page);
    },
  ),

  /** Lets messages of the shop reach this phone, if the shopper permits it. It fails when none would come. */
  'action:register_for_push': action({}, (_, app) => registerForPush(app)),
};

/** Whoever wants to choose hears when the consent service can't be reached. */
async function answered(showing: Promise<unknown>, { report }: AppParts): Promise<ActionResult> {
  try {
    await showing;
    return emptyResult;
  } catch (error) {
    report(error);
    return hadNoAnswer(error) ? unreachedResult : unansweredResult;
  }
}
