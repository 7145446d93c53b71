import { parameter } from '../../engine/actions/parameters';
import { type ActionResult, emptyResult, unansweredResult, unreachedResult } from '../../engine/actions/response';
import { mayBeNetworkError } from '../../platform/connectivity';
import { appAction } from '../actions/appAction';
import { registerForPush } from '../actions/push';
import type { AppServices } from '../appServices';
import {
  askForConsent,
  setAllContactChoices,
  showConsentBannerIfCountryRequiresIt,
  showContactPreferences,
} from '../consent/consent';
import { readTrackingAnswer, storeTrackingAnswer } from '../consent/permissions';
import { waitForNextPage } from '../consent/questions';
import { showTrackingQuestion } from '../consent/trackingQuestion';

/** Actions by which shoppers decide how the shop may use their data and contact them. */
export const actions = {
  /**
   * Asks whether the app may share the shopper's activity with other companies. Shoppers who have already answered are
   * asked again.
   */
  'action:change_tracking_permission': appAction({}, async (_, app) => showTrackingQuestion(app)),

  /**
   * Stores whether the app may share the shopper's activity with other companies, and closes the dialog or tray that
   * asked for this permission.
   */
  'action:enable_tracking_permission': appAction(
    {
      /** "enabled" if the shopper allows the app to share their activity, or "disabled" if not. */
      enabled: parameter.text(''),
    },
    async ({ enabled }, app) => {
      const { device, navigation, consentChanges, report } = app;
      const previousAnswer = readTrackingAnswer(device.store);
      storeTrackingAnswer(device.store, enabled);
      navigation.closeOverlays();
      if (readTrackingAnswer(device.store) === previousAnswer) return;
      consentChanges.notify();
      // If the shopper has just answered the tracking question for the first time, the consent banner waits until they
      // open another page. If they have changed an earlier answer, the banner is shown immediately.
      const isCausedByShopper = previousAnswer !== 'notSet';
      const mayShowBanner = isCausedByShopper ? Promise.resolve() : waitForNextPage(navigation);
      mayShowBanner.then(() => askForConsent(app, { isCausedByShopper })).catch(report);
    },
  ),

  /**
   * Opens the privacy settings, where shoppers choose what the shop may use their data for. The action fails if the
   * settings can't be loaded.
   */
  'action:change_privacy_permission': appAction({}, (_, app) =>
    showOrReportFailure(showConsentBannerIfCountryRequiresIt(app), app),
  ),

  /**
   * Opens the contact settings, where shoppers choose how the shop may contact them. Only shoppers who are signed in
   * have these settings.
   */
  'action:change_notification_channel_permission': appAction({}, (_, app) =>
    showOrReportFailure(showContactPreferences(app, { isCausedByShopper: true }), app),
  ),

  /** Allows or forbids all ways in which the shop can contact the shopper, and returns to the previous page. */
  'action:update_all_notification_preferences': appAction(
    {
      /** True to allow all ways of contact, false to forbid them. */
      enabled: parameter.boolean(false),
    },
    async ({ enabled }, app, { page }) => {
      await setAllContactChoices(enabled, app);
      app.navigation.goBackOrCloseLowerPage(page);
    },
  ),

  /**
   * Asks for permission to send push notifications to this phone. The action fails if the shopper denies it, or if the
   * phone or the shop can't send notifications.
   */
  'action:register_for_push': appAction({}, (_, app) => registerForPush(app)),
};

/**
 * Returns a failed result if the dialog can't be loaded, so that the shopper who has asked for the dialog gets an error
 * message.
 */
async function showOrReportFailure(dialog: Promise<unknown>, { report }: AppServices): Promise<ActionResult> {
  try {
    await dialog;
    return emptyResult;
  } catch (error) {
    report(error);
    return mayBeNetworkError(error) ? unreachedResult : unansweredResult;
  }
}
