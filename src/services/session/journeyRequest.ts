import type { Texts } from '../../network/dependencies';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { storedLocale } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { readTrackingAnswer } from '../consent/permissions';
import { signInContext } from '../outside/context';
import { anonymousIdIfAllowed } from '../outside/identifiers';
import { readClaims } from './claims';
import { returnPath } from './dependencies';
import type { Journey } from './storedJourney';

/** Returns the URL of the authorization server's page for a journey. */
export async function journeyUrl(journey: Journey, app: AppServices): Promise<string> {
  const { server, client } = await app.session.serverForJourney(journey.name);
  const own = {
    response_type: 'code',
    client_id: client.client_id,
    redirect_uri: returnUrl(app),
    scope: `openid profile offline_access ${client.client_id}`,
    state: journey.state,
  };
  const query = new URLSearchParams({ ...own, ...(await additionalParameters(journey, app)) });
  // Not every server reads a "+" as a space.
  return `${server.authorization_endpoint}?${String(query).replaceAll('+', '%20')}`;
}

export function returnUrl({ ownOrigins: [origin] }: AppServices): string {
  return origin + returnPath;
}

const prefix = 'additional-';

/** Parameters that pages can't set. They could sign in somebody else, or reveal the authorization code. */
const protocol = /^(client_id|redirect_uri|scope|state|response_(type|mode)|grant_type|code|request(_uri)?)$/i;

/**
 * Returns further parameters for the authorization server. It receives them at the beginning and at the end of a
 * journey.
 */
export async function additionalParameters({ parameters, path }: Journey, app: AppServices): Promise<Texts> {
  const { session, device } = app;
  const additional = Object.entries(parameters)
    .filter(([key]) => key.startsWith(prefix))
    .map(([key, value]) => [key.slice(prefix.length), value] as const)
    .filter(([key]) => !protocol.test(key));
  const { token, tokenId } = (await session.readTokens()) ?? {};
  const { ui_locales = storedLocale(device.store).language, prompt_values: prompt } = parameters;
  const isTracked = readTrackingAnswer(device.store) === 'enabled';
  const id = anonymousIdIfAllowed(app);
  return {
    ...(isTracked && { referral: path }),
    ...Object.fromEntries(additional),
    ...(isTracked && token && analyticsIdentity(token, device.store)),
    ...(isTracked && id && { [token ? 'ajs_aid' : 'ajs_iam_aid']: id }),
    ...(id && { context: await signInContext(id, app) }),
    ...(tokenId && { id_token_hint: tokenId }),
    ...(ui_locales && { ui_locales }),
    isWebview: '1',
    ...(prompt && { prompt }),
  };
}

/** Returns the ids by which the shop's analytics know the shopper. */
function analyticsIdentity(token: string, store: KeyValueStore): Texts {
  const { sub } = readClaims(token);
  const point = store.read('poc_id');
  return { ajs_trait_unique_user_id: sub, ajs_uid: point === undefined ? sub : `${point}_${sub}` };
}

const stateLength = 25;
const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Creates a text of random letters and digits that nobody can guess. */
export function randomState(): string {
  let state = '';
  while (state.length < stateLength) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    state += characters[byte & 63] ?? '';
  }
  return state;
}
