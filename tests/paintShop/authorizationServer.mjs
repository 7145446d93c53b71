// The authorization server of the paint shop: a sign-in page with a single button, and short-lived tokens.
import { createHmac, randomUUID } from 'node:crypto';

const secret = randomUUID();
const encode = (value) => Buffer.from(JSON.stringify(value)).toString('base64url');
const sign = (words) => createHmac('sha256', secret).update(words).digest('base64url');
function token(fields) {
  const words = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(fields)}`;
  return `${words}.${sign(words)}`;
}

/**
 * Returns the id of the account to which the access token belongs. Undefined if the token is invalid or has expired.
 */
export function findAccountIdByToken(accessToken) {
  const [head, body, signature] = accessToken.split('.');
  if (sign(`${head}.${body}`) !== signature) return undefined;
  const { sub, exp } = JSON.parse(Buffer.from(body, 'base64url'));
  return exp * 1000 > Date.now() ? sub : undefined;
}

/** `refusesRefreshToken` is called for each refresh, and decides whether the server refuses it. */
export function createAuthorizationServer({ accessTokenSeconds = 3600, refusesRefreshToken = () => false } = {}) {
  const codes = new Map();
  const refreshTokens = new Map();

  function tokensFor(sub, client, issuer) {
    const iat = Math.floor(Date.now() / 1000);
    const refresh = randomUUID();
    refreshTokens.set(refresh, { sub, client });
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
      access_token: token(claims),
      id_token: token(claims),
      refresh_token: refresh,
    };
  }

  return {
    authorize({ redirect_uri, state, client_id }) {
      const code = randomUUID();
      codes.set(code, { sub: 'alex', client: client_id });
      const back = `${redirect_uri}?${new URLSearchParams({ code, state })}`;
      return `<!doctype html><meta name="viewport" content="width=device-width"><title>Sign in</title>
        <a href="${back.replaceAll('&', '&amp;')}" style="display: block; padding: 40px">I am Alex</a>`;
    },
    /** Returns the HTTP status and the JSON of the response. */
    token({ grant_type, code, refresh_token }, issuer) {
      const known = grant_type === 'refresh_token' ? refreshTokens.get(refresh_token) : codes.get(code);
      if (!known || (grant_type === 'refresh_token' && refusesRefreshToken())) return [400, { error: 'invalid_grant' }];
      codes.delete(code);
      return [200, tokensFor(known.sub, known.client, issuer)];
    },
    revoke({ token }) {
      refreshTokens.delete(token);
      return [200, {}];
    },
  };
}
