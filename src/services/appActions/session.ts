import { parameter } from '../../engine/actions/parameters';
import { appAction, otherParameters } from '../actions/appAction';
import { endSession } from '../session/endedSession';
import { finishEarlierSignInOrOpenJourney } from '../session/journey';
import { deleteShopperDataAndRestart } from '../session/signOut';
import { renewDueSessionIfSignedIn } from '../session/startSession';

export const actions = {
  /** Signs the shopper out, deletes their data from the phone, and opens the first page of the shop. */
  'action:logout': appAction(
    {
      /**
       * Set this to true if the shopper hasn't asked to sign out. The first page then shows a message that the session
       * has ended, with a button to sign in again.
       */
      isEnded: parameter.boolean(false),
    },
    ({ isEnded }, app) => (isEnded ? endSession(app) : deleteShopperDataAndRestart(app)),
  ),

  /**
   * Opens the pages on which shoppers sign in, sign up or change their account, and returns to the current page. The
   * action fails if the shopper doesn't sign in.
   */
  'action:open_oauth_journey': appAction(
    {
      /**
       * The name of the journey at the authorization server. A journey is a series of pages, such as those for signing
       * in. If the name ends with "_", the shopper's country is appended. If it is a URL, the app only opens that URL.
       * If it is empty, the page is reloaded.
       */
      journey: parameter.text(''),
      /** The route to open after signing in. */
      redirectPath: parameter.text(),
      /** The language of the sign-in pages. Default: the shopper's language. */
      ui_locales: parameter.text(),
      /**
       * The questions that the authorization server must ask again, separated by commas. For example, "login,consent"
       * asks for the password and for consent, even if the shopper is still signed in there.
       */
      prompt_values: parameter.texts([]),
      /** The route to open if the shopper's account belongs to another country. */
      countryErrorFallbackPath: parameter.text(),
      /**
       * A sheet to show if the shopper's account belongs to another country, in the format of `alertPayload` in
       * "action:show_custom_alert". Only used without `countryErrorFallbackPath`.
       */
      countryErrorFallbackAlert: parameter.text(),
      /** Parameters that begin with "additional-" are sent to the authorization server: "additional-hint" as "hint". */
      '*': otherParameters(),
    },
    (_, app, request) => finishEarlierSignInOrOpenJourney(request, app),
    { receivesForm: true },
  ),

  /** Renews the access token of the shopper. */
  'action:refresh_token': appAction(
    {
      /** Renews the token even if that isn't necessary yet. */
      force: parameter.boolean(false),
      /** The route to open after the token was renewed. */
      redirectPath: parameter.text(),
    },
    ({ force, redirectPath }, app) => renewDueSessionIfSignedIn(force, redirectPath, app),
  ),
};
