import { parameter } from '../../engine/actions/parameters';
import { action, formAction, others } from '../actions/action';
import { endSession } from '../session/endedSession';
import { openJourney } from '../session/journey';
import { signOut } from '../session/signOut';
import { refreshToken } from '../session/startSession';

export const actions = {
  /** Signs the shopper out, forgets what belongs to them, and shows the shop's first page. */
  'action:logout': action(
    {
      /** It is no wish of theirs: they read so there, and can sign in again. */
      isEnded: parameter.truth(false),
    },
    ({ isEnded }, app) => (isEnded ? endSession(app) : signOut(app)),
  ),

  /**
   * Leads to the pages on which shoppers sign in, sign up or change their account, and back to this page. It fails when
   * they have not.
   */
  'action:open_oauth_journey': formAction(
    {
      /**
       * The journey's name at the authorization server. The shopper's country is added to one that ends in "_". A web
       * address is only opened, and without a journey the page loads again.
       */
      journey: parameter.text(''),
      /** The route to open when they are signed in. */
      redirectPath: parameter.text(),
      /** The language of those pages. The shopper's own when not given. */
      ui_locales: parameter.text(),
      /** What the server is to ask for again: "login", "consent" ..., with commas between them. */
      prompt_values: parameter.texts([]),
      /** The route to open for whoever has an account in another country. */
      countryErrorFallbackPath: parameter.text(),
      /** Or the alert to show them, as a JSON text. */
      countryErrorFallbackAlert: parameter.text(),
      /** The server gets "additional-hint" as "hint". */
      '*': others(),
    },
    (_, app, request) => openJourney(request, app),
  ),

  /** Renews what the shopper is signed in with. */
  'action:refresh_token': action(
    {
      /** Also when that is not due. */
      force: parameter.truth(false),
      /** The route to open then. */
      redirectPath: parameter.text(),
    },
    ({ force, redirectPath }, app) => refreshToken(force, redirectPath, app),
  ),
};
