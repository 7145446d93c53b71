import Provider, { type Configuration } from 'oidc-provider';
import { findAccount } from './accounts';
import { audience, signInSettings } from './client';
import { findJourney } from './journey';
import { cookieKey, signingKey } from './keys';
import { AuthorizationStorage } from './storage';

const hour = 60 * 60;
const day = 24 * hour;
const shopScope = signInSettings.client_id;

/** The authorization server of an app that is served at this address. */
export function createAuthorizationServer(origin: string): Provider {
  const provider = new Provider(origin, configuration(origin));
  provider.use(async (context, next) => {
    await next();
    if (context.oidc?.route !== 'revocation') return;
    // The backend looks at an access token without asking here. It ends by itself, within the hour.
    if ((context.body as { error?: string } | undefined)?.error === 'unsupported_token_type') context.status = 200;
  });
  return provider;
}

const configuration = (origin: string): Configuration => ({
  clients: [
    {
      client_id: signInSettings.client_id,
      redirect_uris: [`${origin}/oauth/redirect`],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    },
  ],
  // The app sends none.
  pkce: { required: () => false },
  scopes: ['openid', 'offline_access', shopScope],
  // The shop's page gives it to the journey.
  extraParams: ['phone'],
  claims: { openid: ['sub'], profile: ['given_name', 'family_name', 'email'] },
  issueRefreshToken: async () => true,
  // Shoppers stay signed in when the server's own session has ended.
  expiresWithSession: async () => false,
  // Each works for one renewal: whoever comes with an old one ends the whole sign-in.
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
  renderError(context, said, error) {
    // The shopper has come back to a page that has done its work.
    if (error.name === 'SessionNotFound') context.redirect('/');
    else context.body = said;
  },
  clientBasedCORS: (_, from) => from === origin,
  async findAccount(_, id) {
    const account = findAccount(id);
    if (!account) return undefined;
    return { accountId: id, claims: async () => ({ sub: id, ...claimsOf(id) }) };
  },
  async extraTokenClaims(context, token) {
    const id = 'accountId' in token ? String(token.accountId) : '';
    return { ...claimsOf(id), country: findAccount(id)?.country ?? findJourney(context.req).country };
  },
  /** The shop asks for nothing that people could refuse. */
  async loadExistingGrant({ oidc }) {
    const { client, session } = oidc;
    const known = session?.grantIdFor(signInSettings.client_id);
    const grant = known ? await oidc.provider.Grant.find(known) : undefined;
    if (grant) return grant;
    const given = new oidc.provider.Grant({ clientId: client?.clientId, accountId: session?.accountId });
    given.addOIDCScope(`openid profile offline_access ${shopScope}`);
    given.addResourceScope(audience, shopScope);
    await given.save();
    return given;
  },
});

function claimsOf(id: string) {
  const { email, givenName, familyName } = findAccount(id) ?? {};
  return { email, given_name: givenName, family_name: familyName };
}
