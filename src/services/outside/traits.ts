import { sha256 } from '../../platform/sha256';
import { boolean } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { readClaims } from '../session/claims';
import type { OutsideDependencies } from './dependencies';

/** Data about the shopper for third-party services. Each service only receives what its rules allow. */
export interface UserTraits {
  readonly uniqueUserId: string;
  readonly userId: string;
  readonly email: string | undefined;
  readonly phone: string | undefined;
  readonly firstName: string | undefined;
  readonly lastName: string | undefined;
  readonly fullName: string | undefined;
  /** The shopper's city. The access token doesn't contain the city, so it is only known if a page has sent it. */
  readonly city: string | undefined;
  /**
   * The state or province in which the shopper lives. The access token doesn't contain the state, so it is only known
   * if a page has sent it.
   */
  readonly state: string | undefined;
  readonly country: string | undefined;
  readonly accountIds: readonly string[];
  readonly newUser: boolean;
}

const UserIdSettings = record('UserIdSettings', { shouldUseUuid: boolean(true), shouldFixCase: boolean(false) });

/** Reads the shopper's data from the access token. */
export async function readTraits(
  token: string,
  { sections }: Pick<OutsideDependencies, 'sections'>,
): Promise<UserTraits> {
  const { sub, givenName, familyName, ...claims } = readClaims(token);
  const settings = UserIdSettings.read(await sections.readAfterDueRefresh('analytics_account_identifier'));
  return {
    ...claims,
    uniqueUserId: sub,
    userId: await createUserId({ ...claims, sub }, settings),
    firstName: givenName,
    lastName: familyName,
    city: undefined,
    state: undefined,
  };
}

/**
 * Returns the id by which third-party services know the shopper: the id of the account, or a hash of the email address
 * or phone number.
 */
async function createUserId(
  { sub, email, phone }: Pick<ReturnType<typeof readClaims>, 'sub' | 'email' | 'phone'>,
  { shouldUseUuid, shouldFixCase }: RecordOf<typeof UserIdSettings>,
): Promise<string> {
  const signInName = email ?? phone ?? sub;
  if (shouldUseUuid || signInName === '') return sub;
  return sha256((shouldFixCase ? signInName.toLowerCase() : signInName).trim());
}

/**
 * Masks the traits that reveal who the shopper is or where they live, so that the service only sees whether each trait
 * has a value. The ids and the country aren't masked.
 */
export function maskPersonalTraits(traits: UserTraits): UserTraits {
  const mask = (value: string | undefined) => (value ? '*****' : undefined);
  return {
    ...traits,
    email: mask(traits.email),
    phone: mask(traits.phone),
    firstName: mask(traits.firstName),
    lastName: mask(traits.lastName),
    fullName: mask(traits.fullName),
    city: mask(traits.city),
    state: mask(traits.state),
  };
}
