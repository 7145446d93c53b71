import Provider, { type Configuration } from 'oidc-provider';
import { findAccount } from './accounts';
import { audience, signInSettings } from './client';
import { findJourney } from './journey';
import { cookieKey, signingKey } from './keys';
import { AuthorizationStorage } from './storage';

/** All durations in this file are in seconds. */
const hour = 60 * 60;
const day = 24 * hour;
const shopScope = signInSettings.client_id;

/** Creates the authorization server for an app that is served from this origin. */
export function createAuthorizationServer(origin: string): Provider {
  const provider = new Provider(origin, createConfiguration(origin));
  provider.use(async (context, next) => {
    await next();
    if (context.oidc?.route !== 'revocation') return;
    // Access tokens can't be revoked, because the backend accepts them without asking this server. They expire within
    // an hour, so signing out counts as successful.
    if ((context.body as { error?: string } | undefined)?.error === 'unsupported_token_type') context.status = 200;
  });
  return provider;
}

const createConfiguration = (origin: string): Configuration => ({
  clients: [
    {
      client_id: signInSettings.client_id,
      redirect_uris: [`${origin}/oauth/redirect`],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    },
  ],
  // The app signs in without PKCE, so the authorization server must not require it.
  pkce: { required: () => false },
  scopes: ['openid', 'offline_access', shopScope],
  // The shop's sign-in button sends the phone's ID with this parameter.
  extraParams: ['phone'],
  claims: { openid: ['sub'], profile: ['given_name', 'family_name', 'email'] },
  issueRefreshToken: async () => true,
  // Shoppers stay signed in when their session with the authorization server ends.
  expiresWithSession: async () => false,
  // Each refresh token can be used once. If a token is used again, the shopper is signed out.
  rotateRefreshToken: true,
  ttl: {
    AccessToken: hour,
    IdToken: hour,
    AuthorizationCode: 60,
    Interaction: hour,
    RefreshToken: 45 * day,
    Grant: 45 * day,
    Session: day,
  },
  features: {
    devInteractions: { enabled: false },
    revocation: { enabled: true },
    rpInitiatedLogout: { enabled: false },
    userinfo: { enabled: false },
    resourceIndicators: {
      enabled: true,
      defaultResource: () => audience,
      useGrantedResource: () => true,
      getResourceServerInfo: () => ({ scope: shopScope, audience, accessTokenFormat: 'jwt', accessTokenTTL: hour }),
    },
  },
  routes: {
    authorization: '/oauth2/v2.0/authorize',
    token: '/oauth2/v2.0/token',
    revocation: '/oauth2/v2.0/revoke',
    jwks: '/discovery/v2.0/keys',
  },
  interactions: { url: ({ req }, { uid }) => `${findJourney(req).root}/sign-in/${uid}` },
  adapter: AuthorizationStorage,
  jwks: { keys: [{ ...signingKey.export({ format: 'jwk' }), use: 'sig', alg: 'RS256' } as never] },
  cookies: { keys: [cookieKey] },
  renderError(context, errorPage, error) {
    // The session is missing if the shopper has gone back to the sign-in page after signing in. In this case, the app
    // opens instead of an error page.
    if (error.name === 'SessionNotFound') context.redirect('/');
    else context.body = errorPage;
  },
  clientBasedCORS: (_, from) => from === origin,
  async findAccount(_, id) {
    const account = findAccount(id);
    if (!account) return undefined;
    return { accountId: id, claims: async () => ({ sub: id, ...createPersonalClaims(id) }) };
  },
  async extraTokenClaims(context, token) {
    const id = 'accountId' in token ? String(token.accountId) : '';
    return { ...createPersonalClaims(id), country: findAccount(id)?.country ?? findJourney(context.req).country };
  },
  /**
   * Returns the permissions that the shopper has granted to the app. If there are none, creates a grant that allows
   * everything. Shoppers don't have to agree on a consent page, because the app belongs to the shop.
   */
  async loadExistingGrant({ oidc }) {
    const { client, session } = oidc;
    const grantId = session?.grantIdFor(signInSettings.client_id);
    const existingGrant = grantId ? await oidc.provider.Grant.find(grantId) : undefined;
    if (existingGrant) return existingGrant;
    const grant = new oidc.provider.Grant({ clientId: client?.clientId, accountId: session?.accountId });
    grant.addOIDCScope(`openid profile offline_access ${shopScope}`);
    grant.addResourceScope(audience, shopScope);
    await grant.save();
    return grant;
  },
});

function createPersonalClaims(id: string) {
  const { email, givenName, familyName } = findAccount(id) ?? {};
  return { email, given_name: givenName, family_name: familyName };
}
