import { type ActionResult, ButtonItem, emptyResult } from '../../engine/actions/response';
import type { Texts } from '../../network/parts';
import { endedSession, sessionMark } from '../../platform/settings';
import { ownText } from '../../platform/texts/ownText';
import { mapOf, text } from '../../records/kinds';
import { parseJson } from '../../records/values';
import type { AppParts } from '../parts';
import { signInSettings } from './authorizationServer';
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
  const { session, device } = app;
  const { store } = device;
  // Of all that a page has asked for, another answer has said so before.
  if (store.read(sessionMark) === undefined) return emptyResult;
  const { tokenJourney: journey } = (await session.tokens().catch(app.report)) ?? {};
  store.write(endedSession, store.read(wayKey) ?? JSON.stringify({ journey }));
  return keepingPlace(app, () => signOut(app));
}

/** The session has ended in another tab, with the shopper or without. */
export function followEnd(app: AppParts): Promise<ActionResult> {
  return keepingPlace(app, () => followSignOut(app));
}

/** Whoever signs in again after such an end comes back to the page that they leave now. */
async function keepingPlace<T>({ navigation, device }: AppParts, leave: () => Promise<T>): Promise<T> {
  const { address } = navigation.current ?? {};
  const result = await leave();
  if (device.store.read(endedSession)) device.tab.write(placeKey, address);
  return result;
}

/** Tells it on the next page, in each tab and after each reload, until the shopper has read it. */
export async function tellOfEnd({ session, messages, device: { store, tab }, runOnPage }: AppParts): Promise<void> {
  const way = mapOf(text).read(parseJson(store.read(endedSession) ?? '{}'));
  const place = tab.read(placeKey);
  const forget = () => {
    store.remove(endedSession);
    tab.remove(placeKey);
  };
  // They have found another way to sign in.
  if (await session.isSignedIn()) return forget();
  const parameters = { ...way, ...(place && { redirectPath: place }) };
  const signIn = { label: ownText('signInButton'), action: 'action:open_oauth_journey', parameters };
  const actions = [{ label: ownText('dismiss') }, signIn].map((button) => ButtonItem.read(button));
  messages.show({ type: 'dialog', message: ownText('signedOutMessage'), actions }, (action) => {
    forget();
    runOnPage(action);
  });
}
