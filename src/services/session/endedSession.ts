import { type ActionItem, type ActionResult, ButtonItem, emptyResult } from '../../engine/actions/response';
import { serializeInputToRestoreAfterSignIn } from '../../engine/pages/captureUserInput';
import type { Texts } from '../../network/dependencies';
import type { Device } from '../../platform/device';
import { endedSessionKey, sessionKey } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import { mapOf, text } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';
import type { AppServices } from '../appServices';
import { loadSignInSettings } from './authorizationServer';
import { readClaims } from './claims';
import { clearTabDataAndRestart, deleteShopperDataAndRestart } from './signOut';
import { type StoredForm, storedFormKey } from './storedForm';
import { pickParametersForLaterJourneys } from './storedJourney';

/**
 * The storage key of the parameters that a page has passed to the sign-in. They are deleted when the session ends, so
 * they are first copied to `endedSessionKey`.
 */
const signInParametersKey = 'sign_in';
/** The storage key for the page that was open in this tab when the session ended. */
const lastPageKey = 'last_place';

/**
 * Stores the parameters with which a page starts the sign-in, so that the shopper can sign in with the same parameters
 * after the session has ended. Skips the flows ("journeys") that the settings list, such as signing up, because they
 * aren't sign-ins.
 */
export async function storeParametersForLaterSignIn(parameters: Texts, app: AppServices): Promise<void> {
  const { journey = '' } = parameters;
  const { journeys } = await loadSignInSettings(app);
  if (Object.values(journeys).includes(journey) || (await app.session.isSignedIn())) return;
  app.device.store.write(
    signInParametersKey,
    JSON.stringify({ journey, ...pickParametersForLaterJourneys(parameters) }),
  );
}

/**
 * Signs the shopper out because the session has ended: its tokens can't be renewed any more. The next page shows a
 * message about this. After the next sign-in, the shopper returns to the current page with the same inputs.
 */
export async function endSession(app: AppServices): Promise<ActionResult> {
  const { device, lifecycle } = app;
  // When several requests of a page are refused, only the first one ends the session.
  if (device.store.read(sessionKey) === undefined || lifecycle.isSigningOut) return emptyResult;
  lifecycle.isSigningOut = true;
  try {
    // Store the session first, because the sign-out deletes the tokens, which contain the shopper's id and sign-in
    // method.
    const shopper = await storeEndedSession(app);
    return await keepPageAndFormDuring(() => deleteShopperDataAndRestart(app), shopper, app);
  } finally {
    lifecycle.isSigningOut = false;
  }
}

/**
 * Stores that the session has ended, so that the other tabs notice. The stored text also contains the shopper's id and
 * the parameters for the next sign-in. Returns the id.
 */
async function storeEndedSession({ session, device, report }: AppServices): Promise<string> {
  const { store } = device;
  const { tokenJourney: journey, token = '' } = (await session.readStoredTokens().catch(report)) ?? {};
  const signInParameters = parseTexts(store.read(signInParametersKey)) ?? { journey };
  const shopper = readClaims(token).sub;
  store.write(endedSessionKey, JSON.stringify({ ...signInParameters, shopper }));
  return shopper;
}

/**
 * Signs out in this tab, because the shopper was signed out in another one. If the session has ended by itself, stores
 * the page for the next sign-in.
 */
export function signOutThisTab(app: AppServices): Promise<ActionResult> {
  const endedSession = parseTexts(app.device.store.read(endedSessionKey));
  const reset = () => clearTabDataAndRestart(app);
  // If no ended session is stored, the shopper has signed out on purpose, so nothing is kept.
  return endedSession ? keepPageAndFormDuring(reset, endedSession.shopper, app) : reset();
}

/**
 * Stores the current page and its inputs while `deleteOthers` deletes everything else. After the next sign-in, the
 * shopper returns to this page with the same inputs.
 */
async function keepPageAndFormDuring<T>(
  deleteOthers: () => Promise<T>,
  shopper: string | undefined,
  app: AppServices,
): Promise<T> {
  const { tabStore } = app.device;
  const { address = '' } = app.navigation.currentPage ?? {};
  const page = app.currentPageScope();
  const filledIn = page && serializeInputToRestoreAfterSignIn(page);
  const result = await deleteOthers();
  tabStore.write(lastPageKey, address);
  if (filledIn && shopper)
    tabStore.write(storedFormKey, JSON.stringify({ shopper, address, filledIn } satisfies StoredForm));
  return result;
}

function parseTexts(json: string | undefined): Texts | undefined {
  return json === undefined ? undefined : mapOf(text).read(parseJsonOrThrow(json));
}

/**
 * Tells the shopper that the session has ended, unless they have already signed in again. The dialog appears in every
 * tab and after every reload, until the shopper has closed it.
 */
export async function offerSignInAfterSessionEnd(app: AppServices): Promise<void> {
  const { session, messages, device, runOnPage } = app;
  if (await session.isSignedIn()) return forgetEndedSession(device);

  const parameters = readParametersForNextSignIn(device);
  const dismiss = ButtonItem.read({ label: appText('dismiss') });
  const signIn = ButtonItem.read({ label: appText('signInButton'), action: 'action:open_oauth_journey', parameters });
  const run = (pressed: ActionItem) => {
    forgetEndedSession(device);
    // The inputs are only kept for a shopper who signs in again now.
    if (pressed !== signIn) device.tabStore.remove(storedFormKey);
    runOnPage(pressed);
  };
  messages.showOrPostpone(
    { type: 'dialog', message: appText('signedOutMessage'), actions: [dismiss, signIn] },
    { run },
  );
}

/** Returns the parameters of the earlier sign-in, and the page to which the shopper returns. */
function readParametersForNextSignIn({ store, tabStore }: Device): Texts {
  const { shopper, ...signInParameters } = parseTexts(store.read(endedSessionKey)) ?? {};
  const redirectPath = tabStore.read(lastPageKey);
  return { ...signInParameters, ...(redirectPath && { redirectPath }) };
}

function forgetEndedSession({ store, tabStore }: Device): void {
  store.remove(endedSessionKey);
  tabStore.remove(lastPageKey);
}
