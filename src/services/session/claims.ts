import { decodeJwt, type JWTPayload } from 'jose';

/** Data about the shopper from the access token. The values are empty if the token can't be read. */
interface UserClaims {
  readonly sub: string;
  readonly email: string | undefined;
  readonly phone: string | undefined;
  readonly givenName: string | undefined;
  readonly familyName: string | undefined;
  readonly fullName: string;
  readonly country: string | undefined;
  readonly accountIds: readonly string[];
  readonly newUser: boolean;
}

/** Reads the shopper's data from an access token, without checking its signature. */
export function readClaims(token: string): UserClaims {
  const claims = decodePayload(token);
  const text = (...names: readonly string[]) =>
    names.map((name) => claims[name]).find((found) => typeof found === 'string');
  const [givenName, familyName] = [text('given_name'), text('family_name')];
  return {
    sub: text('sub') ?? '',
    email: text('signInNames.emailAddress', 'email'),
    phone: text('signInNames.phoneNumber', 'mobilePhone'),
    givenName,
    familyName,
    fullName: [givenName, familyName].join(' ').trim(),
    country: text('country'),
    accountIds: (text('extension_accountids') ?? '')
      .replace(/[[\]]/g, '')
      .split(',')
      .filter((id) => id.trim() !== ''),
    newUser: claims.newUser === true,
  };
}

/** Returns the expiry time of the token, in seconds since 1970. A token that can't be read counts as expired. */
export function expiresAtSeconds(token: string): number {
  return decodePayload(token).exp ?? Number.NEGATIVE_INFINITY;
}

export function issuedAtSeconds(token: string): number {
  return decodePayload(token).iat ?? Number.NEGATIVE_INFINITY;
}

function decodePayload(token: string): JWTPayload {
  try {
    return decodeJwt(token);
  } catch {
    return {};
  }
}
