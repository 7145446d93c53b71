import { claimsOf, UserIdSettings, userId } from '../session/claims';
import type { OutsideParts } from './parts';

/** What outside services may learn about the shopper, each as far as its rules allow. */
export interface UserTraits {
  readonly uniqueUserId: string;
  readonly userId: string;
  readonly email: string | undefined;
  readonly phone: string | undefined;
  readonly firstName: string | undefined;
  readonly lastName: string | undefined;
  readonly fullName: string;
  /** Pages know these two; the sign-in does not. */
  readonly city: string | undefined;
  readonly state: string | undefined;
  readonly country: string | undefined;
  readonly accountIds: readonly string[];
  readonly newUser: boolean;
}

export async function traitsOf(token: string, { sections }: OutsideParts): Promise<UserTraits> {
  const { sub, givenName, familyName, ...claims } = claimsOf(token);
  const settings = UserIdSettings.read(await sections.read('analytics_account_identifier'));
  return {
    ...claims,
    uniqueUserId: sub,
    userId: await userId(token, settings),
    firstName: givenName,
    lastName: familyName,
    city: undefined,
    state: undefined,
  };
}

const mask = '*****';

/** Where consent is missing, some services only learn that there is a value. */
export function maskedIf(isMasked: boolean): (value: string | undefined) => string | undefined {
  return (value) => (isMasked ? (value ? mask : undefined) : value);
}
