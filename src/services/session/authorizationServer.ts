import {
  type AuthorizationServer,
  allowInsecureRequests,
  type Client,
  genericTokenEndpointRequest,
  None,
  revocationRequest,
} from 'oauth4webapi';
import type { Texts } from '../../network/dependencies';
import { fillUrlTemplate } from '../../network/urlTemplates';
import { timeLimits } from '../../platform/timeLimits';
import { isMap, type JsonMap, mapOf, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { isLocalhost } from '../../records/url';
import { renewalUrlSuffix, type SessionDependencies } from './dependencies';
import { isComplete, TokenRecord } from './tokens';

const SignInSettings = record('SignInSettings', {
  tenant: text(''),
  client_id: text(''),
  /**
   * The journeys that the app opens by itself. Each key is "onboarding" or an error of the authorization server, and
   * its value is the name of the journey to open.
   */
  journeys: mapOf(text)({}),
});

/** Reads the section "auth" of the settings. */
export async function loadSignInSettings({
  sections,
  report,
}: Pick<SessionDependencies, 'sections' | 'report'>): Promise<RecordOf<typeof SignInSettings>> {
  return SignInSettings.read(await sections.readAfterDueRefresh('auth'), report);
}

/**
 * The authorization server and the app's client id for one journey. A journey is a flow on the server's pages, such as
 * signing in or signing up. Each journey has its own URLs.
 */
export interface JourneyServer {
  readonly journey: string;
  readonly server: AuthorizationServer & { readonly authorization_endpoint: string };
  readonly client: Client;
}

/** Returns the authorization server's URLs for a journey, and the app's client id. */
export async function getServerUrlsAndClientId(
  journey: string,
  dependencies: SessionDependencies,
): Promise<JourneyServer> {
  const { tenant, client_id } = await loadSignInSettings(dependencies);
  if (!client_id) throw new Error('The settings have no "client_id" in the section "auth", so nobody can sign in.');
  const { url } = fillUrlTemplate(`${dependencies.settings.authorizationServerUrl}{journey}/oauth2/v2.0/`, {
    tenant,
    journey,
  });
  return {
    journey,
    client: { client_id },
    server: {
      issuer: url,
      authorization_endpoint: `${url}authorize`,
      token_endpoint: `${url}token`,
      revocation_endpoint: `${url}revoke`,
    },
  };
}

/**
 * Requests tokens from the authorization server. Returns undefined if the server refuses. If the response has no
 * refresh token or no id token, the previous one stays.
 */
export async function requestTokens(
  { server, client, journey }: JourneyServer,
  grant: 'authorization_code' | 'refresh_token',
  parameters: Texts,
  previousTokens: TokenRecord = TokenRecord.defaults,
): Promise<TokenRecord | undefined> {
  const isRenewal = grant === 'refresh_token';
  const options = requestOptions(server, isRenewal ? timeLimits.tokens : timeLimits.firstTokens);
  const endpoints = isRenewal ? { ...server, token_endpoint: server.token_endpoint + renewalUrlSuffix } : server;
  const response = await genericTokenEndpointRequest(endpoints, client, None(), grant, { ...parameters }, options);
  const document = await readTokenResponse(response);
  if (document.error) return undefined;
  return createTokenRecord(document, journey, previousTokens);
}

/** Reads the tokens from a response. Throws an error if one is missing and there is no previous one. */
function createTokenRecord(document: JsonMap, journey: string, previousTokens: TokenRecord): TokenRecord {
  const { access_token, refresh_token, id_token } = document;
  const tokens = TokenRecord.read({
    token: access_token,
    // The backend expects this type, whatever the authorization server calls it.
    tokenType: 'jwt',
    refreshToken: refresh_token || previousTokens.refreshToken,
    tokenJourney: journey,
    tokenId: id_token || previousTokens.tokenId,
  });
  if (isComplete(tokens)) return tokens;
  throw new Error(
    'The authorization server’s response lacks tokens. It needs access_token, refresh_token and id_token.',
  );
}

/**
 * Parses the authorization server's response: either the tokens, or an object with an "error" if the server refused.
 */
async function readTokenResponse(response: Response): Promise<JsonMap> {
  const isBusy = response.status >= 500 || response.status === 429;
  if (isBusy) throw new Error(`The authorization server responded with the status ${response.status}.`);
  // The browser's own error message would quote the response, including the tokens.
  const document: unknown = await response.json().catch(() => undefined);
  // A response with neither tokens nor an error comes from somewhere else, such as the sign-in page of a hotel's
  // network.
  if (isMap(document) && (document.error || response.status === 200)) return document;
  throw new Error(`The authorization server’s response (status ${response.status}) is not valid.`);
}

/** Revokes both tokens. If one can't be revoked, the other one still is. */
export async function revokeTokens({ server, client }: JourneyServer, tokens: TokenRecord): Promise<void> {
  const revoke = async (token: string, token_type_hint: string) => {
    const options = { ...requestOptions(server, timeLimits.tokens), additionalParameters: { token_type_hint } };
    const response = await revocationRequest(server, client, None(), token, options);
    if (!response.ok)
      throw new Error(`The authorization server did not revoke the ${token_type_hint}: status ${response.status}.`);
  };
  const results = await Promise.allSettled([
    revoke(tokens.token, 'access_token'),
    revoke(tokens.refreshToken, 'refresh_token'),
  ]);
  const failure = results.find((result) => result.status === 'rejected');
  if (failure) throw failure.reason;
}

function requestOptions({ issuer }: AuthorizationServer, timeoutMs: number) {
  return { [allowInsecureRequests]: isLocalhost(new URL(issuer)), signal: AbortSignal.timeout(timeoutMs) };
}
