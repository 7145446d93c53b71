import { parameter } from '../../engine/actions/parameters';
import { type ActionResult, emptyResult, unansweredResult, unreachedResult } from '../../engine/actions/response';
import { isNetworkError } from '../../platform/connectivity';
import { action } from '../actions/action';
import { registerForPush } from '../actions/push';
import { chooseAll, showBanner, showBannerIfNeeded, showPreferences } from '../consent/consent';
import { keepTrackingAnswer, trackingAnswer } from '../consent/gate';
import { nextPage } from '../consent/questions';
import { askForTracking } from '../consent/trackingQuestion';
import type { AppParts } from '../parts';

/** Actions by which shoppers decide how the shop may use their data and contact them. */
export const actions = {
  /**
   * Asks whether the app may share the shopper's activity with other companies. Shoppers who have already answered are
   * asked again.
   */
  'action:change_tracking_permission': action({}, async (_, app) => askForTracking(app)),

  /**
   * Stores whether the app may share the shopper's activity with other companies, and closes the dialog or tray that
   * has asked.
   */
  'action:enable_tracking_permission': action(
    {
      /** "enabled" to allow sharing, or "disabled" to forbid it. */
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

  /**
   * Opens the privacy settings, where shoppers choose what the shop may use their data for. The action fails if the
   * settings can't be loaded.
   */
  'action:change_privacy_permission': action({}, (_, app) => answered(showBanner(app), app)),

  /**
   * Opens the contact settings, where shoppers choose how the shop may contact them. Only shoppers who are signed in
   * have these settings.
   */
  'action:change_notification_channel_permission': action({}, (_, app) => answered(showPreferences(app), app)),

  /** Allows or forbids all ways in which the shop can contact the shopper, and returns to the previous page. */
  'action:update_all_notification_preferences': action(
    {
      /** True to allow all ways of contact, false to forbid them. */
      enabled: parameter.truth(false),
    },
    async ({ enabled }, app, { page }) => {
      await chooseAll(enabled, app);
      app.navigation.backFrom(page);
    },
  ),

  /**
   * Asks for permission to send push notifications to this phone. The action fails if the shopper denies it, or if the
   * phone or the shop can't send notifications.
   */
  'action:register_for_push': action({}, (_, app) => registerForPush(app)),
};

/** Whoever wants to choose hears when the consent service can't be reached. */
async function answered(showing: Promise<unknown>, { report }: AppParts): Promise<ActionResult> {
  try {
    await showing;
    return emptyResult;
  } catch (error) {
    report(error);
    return isNetworkError(error) ? unreachedResult : unansweredResult;
  }
}
