import type { Texts } from '../../network/dependencies';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { storedLocale } from '../../platform/settings';
import { trackingAnswer } from '../consent/gate';
import { journeyContext } from '../outside/context';
import { anonymousId } from '../outside/identifiers';
import type { AppParts } from '../parts';
import { claimsOf } from './claims';
import type { Journey } from './keptJourney';
import { returnPath } from './parts';

/** Where people are sent to. */
export async function journeyAddress(journey: Journey, app: AppParts): Promise<string> {
  const { server, client } = await app.session.server(journey.name);
  const own = {
    response_type: 'code',
    client_id: client.client_id,
    redirect_uri: returnAddress(app),
    scope: `openid profile offline_access ${client.client_id}`,
    state: journey.state,
  };
  const query = new URLSearchParams({ ...own, ...(await furtherParameters(journey, app)) });
  // Not everybody reads a plus in an address as a blank.
  return `${server.authorization_endpoint}?${String(query).replaceAll('+', '%20')}`;
}

export function returnAddress({ ownOrigins: [origin] }: AppParts): string {
  return origin + returnPath;
}

const prefix = 'additional-';

/** What pages can't set: it would sign in somebody else, or tell others the code. */
const protocol = /^(client_id|redirect_uri|scope|state|response_(type|mode)|grant_type|code|request(_uri)?)$/i;

/** What the authorization server hears besides, both when the journey begins and when it ends. */
export async function furtherParameters({ parameters, path }: Journey, app: AppParts): Promise<Texts> {
  const { session, device } = app;
  const additional = Object.entries(parameters)
    .filter(([key]) => key.startsWith(prefix))
    .map(([key, value]) => [key.slice(prefix.length), value] as const)
    .filter(([key]) => !protocol.test(key));
  const { token, tokenId } = (await session.tokens()) ?? {};
  const { ui_locales = storedLocale(device.store).language, prompt_values: prompt } = parameters;
  const isTracked = trackingAnswer(device.store) === 'enabled';
  const id = anonymousId(app);
  return {
    ...(isTracked && { referral: path }),
    ...Object.fromEntries(additional),
    ...(isTracked && token && identity(token, device.store)),
    ...(isTracked && id && { [token ? 'ajs_aid' : 'ajs_iam_aid']: id }),
    ...(id && { context: await journeyContext(id, app) }),
    ...(tokenId && { id_token_hint: tokenId }),
    ...(ui_locales && { ui_locales }),
    isWebview: '1',
    ...(prompt && { prompt }),
  };
}

/** By which the shop's analytics know the shopper. */
function identity(token: string, store: KeyValueStore): Texts {
  const { sub } = claimsOf(token);
  const point = store.read('poc_id');
  return { ajs_trait_unique_user_id: sub, ajs_uid: point === undefined ? sub : `${point}_${sub}` };
}

const stateLength = 25;
const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Letters and digits that nobody can guess, all equally likely. */
export function randomState(): string {
  let state = '';
  while (state.length < stateLength) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    state += characters[byte & 63] ?? '';
  }
  return state;
}
