import { type ActionItem, type ActionResult, ButtonItem, emptyResult } from '../../engine/actions/response';
import { keepInput } from '../../engine/pages/keptInput';
import type { Texts } from '../../network/dependencies';
import { endedSessionKey, sessionKey } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import { mapOf, text } from '../../records/codecs';
import { parseJson } from '../../records/values';
import type { AppParts } from '../parts';
import { signInSettings } from './authorizationServer';
import { claimsOf } from './claims';
import { formKey, type KeptForm } from './keptForm';
import { lastingParameters } from './keptJourney';
import { followSignOut, signOut } from './signOut';

/* A session can also end without the shopper: when nobody renews it any longer. They read so, and can sign in again. */

/** What the page wanted that has led the shopper to sign in. It goes with the session. */
const wayKey = 'sign_in';
/** Where the shopper was in this tab when the session ended. */
const placeKey = 'last_place';

/** A page leads a stranger to a journey. Those that the app knows by a name are not to sign in, but to sign up, say. */
export async function keepWay(parameters: Texts, app: AppParts): Promise<void> {
  const { journey = '' } = parameters;
  const { journeys } = await signInSettings(app);
  if (Object.values(journeys).includes(journey) || (await app.session.isSignedIn())) return;
  app.device.store.write(wayKey, JSON.stringify({ journey, ...lastingParameters(parameters) }));
}

/** Signs the shopper out, and leaves word for the next page. */
export async function endSession(app: AppParts): Promise<ActionResult> {
  const { session, device, life } = app;
  const { store } = device;
  // Of all that a page has asked for, another answer has said so before.
  if (store.read(sessionKey) === undefined || life.isSigningOut) return emptyResult;
  life.isSigningOut = true;
  const { tokenJourney: journey, token = '' } = (await session.tokens().catch(app.report)) ?? {};
  const way = readTexts(store.read(wayKey)) ?? { journey };
  // Other tabs can't find out any more who it was.
  store.write(endedSessionKey, JSON.stringify({ ...way, shopper: claimsOf(token).sub }));
  return keepingPlace(app, () => signOut(app)).finally(() => {
    life.isSigningOut = false;
  });
}

/** The session has ended in another tab, with the shopper or without. */
export function followEnd(app: AppParts): Promise<ActionResult> {
  return keepingPlace(app, () => followSignOut(app));
}

/** Whoever signs in again after such an end comes back to the page that they leave now, with all that they had set there. */
async function keepingPlace<T>(app: AppParts, leave: () => Promise<T>): Promise<T> {
  const { store, tabStore } = app.device;
  const { address = '' } = app.navigation.current ?? {};
  const page = app.scopeOnTop();
  const form = page && keepInput(page);
  const result = await leave();
  const end = readTexts(store.read(endedSessionKey));
  if (!end) return result;
  tabStore.write(placeKey, address);
  const { shopper } = end;
  if (form && shopper) tabStore.write(formKey, JSON.stringify({ shopper, address, filledIn: form } satisfies KeptForm));
  return result;
}

function readTexts(json: string | undefined): Texts | undefined {
  return json === undefined ? undefined : mapOf(text).read(parseJson(json));
}

/** Tells it on the next page, in each tab and after each reload, until the shopper has read it. */
export async function tellOfEnd({
  session,
  messages,
  device: { store, tabStore },
  runOnPage,
}: AppParts): Promise<void> {
  const { shopper, ...way } = readTexts(store.read(endedSessionKey)) ?? {};
  const place = tabStore.read(placeKey);
  const forget = () => {
    store.remove(endedSessionKey);
    tabStore.remove(placeKey);
  };
  // They have found another way to sign in.
  if (await session.isSignedIn()) return forget();
  const parameters = { ...way, ...(place && { redirectPath: place }) };
  const signIn = { label: appText('signInButton'), action: 'action:open_oauth_journey', parameters };
  const actions = [{ label: appText('dismiss') }, signIn].map((button) => ButtonItem.read(button));
  const run = (action: ActionItem) => {
    forget();
    if (action.action !== signIn.action) tabStore.remove(formKey);
    runOnPage(action);
  };
  messages.show({ type: 'dialog', message: appText('signedOutMessage'), actions }, { run });
}
