// The authorization server of the paint shop: a sign-in page with a single button, and short-lived tokens.
import { createHmac, randomUUID } from 'node:crypto';

const secret = randomUUID();
const encode = (value) => Buffer.from(JSON.stringify(value)).toString('base64url');
const sign = (text) => createHmac('sha256', secret).update(text).digest('base64url');

function createToken(claims) {
  const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`;
  return `${content}.${sign(content)}`;
}

/**
 * Returns the ID of the account to which the access token belongs, or undefined if the token is invalid or has expired.
 */
export function findAccountIdByToken(accessToken) {
  const [header, claims, signature] = accessToken.split('.');
  if (sign(`${header}.${claims}`) !== signature) return undefined;
  const { sub, exp } = JSON.parse(Buffer.from(claims, 'base64url'));
  const hasExpired = exp * 1000 <= Date.now();
  return hasExpired ? undefined : sub;
}

/** `refusesRefreshToken` is called for each refresh, and decides whether the server refuses it. */
export function createAuthorizationServer({ accessTokenSeconds = 3600, refusesRefreshToken = () => false } = {}) {
  const codes = new Map();
  const refreshTokens = new Map();

  function createTokens(sub, client, issuer) {
    const iat = Math.floor(Date.now() / 1000);
    const refreshToken = randomUUID();
    refreshTokens.set(refreshToken, { sub, client });
    const claims = {
      iss: issuer,
      sub,
      aud: client,
      iat,
      exp: iat + accessTokenSeconds,
      given_name: 'Alex',
      country: 'US',
    };
    return {
      token_type: 'Bearer',
      expires_in: accessTokenSeconds,
      access_token: createToken(claims),
      id_token: createToken(claims),
      refresh_token: refreshToken,
    };
  }

  return {
    authorize({ redirect_uri, state, client_id }) {
      const code = randomUUID();
      codes.set(code, { sub: 'alex', client: client_id });
      const returnUrl = `${redirect_uri}?${new URLSearchParams({ code, state })}`;
      return `<!doctype html><meta name="viewport" content="width=device-width"><title>Sign in</title>
        <a href="${returnUrl.replaceAll('&', '&amp;')}" style="display: block; padding: 40px">I am Alex</a>`;
    },
    /** Returns the HTTP status and the JSON of the response. */
    token({ grant_type, code, refresh_token }, issuer) {
      const isRefresh = grant_type === 'refresh_token';
      const grant = isRefresh ? refreshTokens.get(refresh_token) : codes.get(code);
      if (!grant || (isRefresh && refusesRefreshToken())) return [400, { error: 'invalid_grant' }];
      codes.delete(code);
      return [200, createTokens(grant.sub, grant.client, issuer)];
    },
    revoke({ token }) {
      refreshTokens.delete(token);
      return [200, {}];
    },
  };
}
