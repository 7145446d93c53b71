import { type ActionItem, type ActionResult, ButtonItem, emptyResult } from '../../engine/actions/response';
import { captureUserInput } from '../../engine/pages/captureUserInput';
import type { Texts } from '../../network/dependencies';
import { endedSessionKey, sessionKey } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import { mapOf, text } from '../../records/codecs';
import { parseJson } from '../../records/values';
import type { AppServices } from '../appServices';
import { readSignInSettings } from './authorizationServer';
import { readClaims } from './claims';
import { followSignOutInOtherTab, signOut } from './signOut';
import { type StoredForm, storedFormKey } from './storedForm';
import { parametersForAllJourneys } from './storedJourney';

/* A session can also end without the shopper: when nobody renews it any longer. They read so, and can sign in again. */

/** What the page wanted that has led the shopper to sign in. It goes with the session. */
const signInParametersKey = 'sign_in';
/** Where the shopper was in this tab when the session ended. */
const lastPageKey = 'last_place';

/** A page leads a stranger to a journey. Those that the app knows by a name are not to sign in, but to sign up, say. */
export async function rememberSignInParameters(parameters: Texts, app: AppServices): Promise<void> {
  const { journey = '' } = parameters;
  const { journeys } = await readSignInSettings(app);
  if (Object.values(journeys).includes(journey) || (await app.session.isSignedIn())) return;
  app.device.store.write(signInParametersKey, JSON.stringify({ journey, ...parametersForAllJourneys(parameters) }));
}

/** Signs the shopper out, and leaves word for the next page. */
export async function signOutAndAnnounce(app: AppServices): Promise<ActionResult> {
  const { session, device, lifecycle } = app;
  const { store } = device;
  // Of all that a page has asked for, another answer has said so before.
  if (store.read(sessionKey) === undefined || lifecycle.isSigningOut) return emptyResult;
  lifecycle.isSigningOut = true;
  const { tokenJourney: journey, token = '' } = (await session.readTokens().catch(app.report)) ?? {};
  const way = parseTexts(store.read(signInParametersKey)) ?? { journey };
  // Other tabs can't find out any more who it was.
  store.write(endedSessionKey, JSON.stringify({ ...way, shopper: readClaims(token).sub }));
  return keepPageAndFormDuring(app, () => signOut(app)).finally(() => {
    lifecycle.isSigningOut = false;
  });
}

/** The session has ended in another tab, with the shopper or without. */
export function followEndInOtherTab(app: AppServices): Promise<ActionResult> {
  return keepPageAndFormDuring(app, () => followSignOutInOtherTab(app));
}

/** Whoever signs in again after such an end comes back to the page that they leave now, with all that they had set there. */
async function keepPageAndFormDuring<T>(app: AppServices, leave: () => Promise<T>): Promise<T> {
  const { store, tabStore } = app.device;
  const { address = '' } = app.navigation.current ?? {};
  const page = app.currentPageScope();
  const form = page && captureUserInput(page);
  const result = await leave();
  const end = parseTexts(store.read(endedSessionKey));
  if (!end) return result;
  tabStore.write(lastPageKey, address);
  const { shopper } = end;
  if (form && shopper)
    tabStore.write(storedFormKey, JSON.stringify({ shopper, address, filledIn: form } satisfies StoredForm));
  return result;
}

function parseTexts(json: string | undefined): Texts | undefined {
  return json === undefined ? undefined : mapOf(text).read(parseJson(json));
}

/** Tells it on the next page, in each tab and after each reload, until the shopper has read it. */
export async function showSignedOutDialog({
  session,
  messages,
  device: { store, tabStore },
  runOnPage,
}: AppServices): Promise<void> {
  const { shopper, ...way } = parseTexts(store.read(endedSessionKey)) ?? {};
  const place = tabStore.read(lastPageKey);
  const forget = () => {
    store.remove(endedSessionKey);
    tabStore.remove(lastPageKey);
  };
  // They have found another way to sign in.
  if (await session.isSignedIn()) return forget();
  const parameters = { ...way, ...(place && { redirectPath: place }) };
  const signIn = { label: appText('signInButton'), action: 'action:open_oauth_journey', parameters };
  const actions = [{ label: appText('dismiss') }, signIn].map((button) => ButtonItem.read(button));
  const run = (action: ActionItem) => {
    forget();
    if (action.action !== signIn.action) tabStore.remove(storedFormKey);
    runOnPage(action);
  };
  messages.show({ type: 'dialog', message: appText('signedOutMessage'), actions }, { run });
}
