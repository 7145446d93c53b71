import type { Texts } from '../../network/dependencies';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { readLocaleIfStored } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { readTrackingAnswer } from '../consent/permissions';
import { encodeSignInContext } from '../outside/context';
import { ensureAnonymousIdIfAllowed } from '../outside/identifiers';
import { readClaims } from './claims';
import { returnPath } from './dependencies';
import type { Journey } from './storedJourney';

/** Returns the URL of the authorization server's page for a journey. */
export async function createSignInUrl(journey: Journey, app: AppServices): Promise<string> {
  const { server, client } = await app.session.buildAuthorizationServerForJourney(journey.name);
  const protocolParameters = {
    response_type: 'code',
    client_id: client.client_id,
    redirect_uri: createReturnUrl(app),
    scope: `openid profile offline_access ${client.client_id}`,
    state: journey.state,
  };
  const query = new URLSearchParams({ ...protocolParameters, ...(await createAdditionalParameters(journey, app)) });
  // Not every server reads a "+" as a space.
  return `${server.authorization_endpoint}?${String(query).replaceAll('+', '%20')}`;
}

export function createReturnUrl({ ownOrigins: [origin] }: AppServices): string {
  return origin + returnPath;
}

const additionalPrefix = 'additional-';

/**
 * Parameters that pages must not set. With them, a page could sign the shopper in as somebody else, or reveal the
 * authorization code.
 */
const protocolKeys = /^(client_id|redirect_uri|scope|state|response_(type|mode)|grant_type|code|request(_uri)?)$/i;

/**
 * Returns further parameters for the authorization server, such as the language. The server receives them at the
 * beginning of a journey, and again when the app requests the tokens. The page that starts the sign-in can add others.
 */
export async function createAdditionalParameters({ parameters, path }: Journey, app: AppServices): Promise<Texts> {
  const { store } = app.device;
  const { token, tokenId } = (await app.session.readStoredTokens()) ?? {};
  const { ui_locales = readLocaleIfStored(store).language, prompt_values: prompt } = parameters;
  return {
    // The page from which the shopper has come, for the analytics of the sign-in pages.
    ...(isTrackingAllowed(store) && { referral: path }),
    ...additionalParametersOfPage(parameters),
    // The parameters below come last, so that the parameters from the page can't replace them.
    ...(await createAnalyticsParameters(token, app)),
    // Tells the server which shopper is signed in.
    ...(tokenId && { id_token_hint: tokenId }),
    ...(ui_locales && { ui_locales }),
    // Tells the sign-in pages that they are shown in an app, not on the shop's website.
    isWebview: '1',
    // Makes the server ask again, even if the shopper is still signed in there. For example, "login" asks for the
    // password.
    ...(prompt && { prompt }),
  };
}

function isTrackingAllowed(store: KeyValueStore): boolean {
  return readTrackingAnswer(store) === 'enabled';
}

/**
 * Returns the ids by which analytics recognise the shopper on the sign-in pages. `token` is the access token of a
 * shopper who is signed in. If the shopper doesn't allow tracking, only `context` is sent, with an anonymous id. If the
 * shop's settings don't allow an anonymous id in this case, nothing is sent.
 */
async function createAnalyticsParameters(token: string | undefined, app: AppServices): Promise<Texts> {
  const { store } = app.device;
  const mayTrack = isTrackingAllowed(store);
  const anonymousId = ensureAnonymousIdIfAllowed(app);
  const context: Texts = anonymousId ? { context: await encodeSignInContext(anonymousId, app.device) } : {};
  if (!mayTrack) return context;
  // The sign-in pages expect the anonymous id under another name if nobody is signed in.
  const anonymousIdName = token ? 'ajs_aid' : 'ajs_iam_aid';
  return {
    ...(token && analyticsIdentity(token, store)),
    ...(anonymousId && { [anonymousIdName]: anonymousId }),
    ...context,
  };
}

/** Returns the additional parameters from the page without their prefix: "additional-hint" becomes "hint". */
function additionalParametersOfPage(parameters: Texts): Texts {
  const additional = Object.entries(parameters)
    .filter(([key]) => key.startsWith(additionalPrefix))
    .map(([key, value]) => [key.slice(additionalPrefix.length), value] as const);
  return Object.fromEntries(additional.filter(([key]) => !protocolKeys.test(key)));
}

/** Returns the ids by which the shop's analytics know the shopper. */
function analyticsIdentity(token: string, store: KeyValueStore): Texts {
  const { sub } = readClaims(token);
  const storeId = store.read('poc_id');
  return { ajs_trait_unique_user_id: sub, ajs_uid: storeId === undefined ? sub : `${storeId}_${sub}` };
}

const stateLength = 25;
const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Creates a text of random letters and digits that nobody can guess. */
export function createRandomOAuthState(): string {
  let state = '';
  while (state.length < stateLength) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    // There are 62 characters for 64 numbers. The last two numbers are skipped, so that all characters are equally
    // likely.
    state += characters[byte & 63] ?? '';
  }
  return state;
}
