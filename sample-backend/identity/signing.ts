import type { InteractionResults } from 'oidc-provider';
import { type Account, addAccount, findAccountByPassword } from './accounts';
import type { Journey } from './journey';

export type Fields = Readonly<Record<string, string>>;

/**
 * The result of a submitted form: either the outcome of the sign-in or sign-up, or an error message to show in the
 * form.
 */
type JourneyResult = InteractionResults | string;

/**
 * Maps the ID of a phone to the home country of an account, after somebody has tried to sign in with that account in
 * another country.
 */
export const homeCountryByPhone = new Map<string, string>();

export function signInOrExplain(
  { email = '', password = '', phone = '', end }: Fields,
  journey: Journey,
): JourneyResult {
  if (end) return endWithError(end);
  const account = findAccountByPassword(email, password);
  if (!account) return 'This address and password don’t belong together.';
  const { country } = account;
  if (country && country !== journey.country) homeCountryByPhone.set(phone, country);
  else homeCountryByPhone.delete(phone);
  return endSignedIn(account);
}

export function signUpOrExplain(
  { email = '', password = '', name = '', end }: Fields,
  journey: Journey,
): JourneyResult {
  if (end) return endWithError(end);
  const [givenName = '', ...others] = name.trim().split(/\s+/);
  if (!/.@./.test(email) || givenName === '') return 'Please tell us your name and your address.';
  if (password.length < 8) return 'The password needs 8 characters or more.';
  const country = journey.country ?? null;
  const account = addAccount({ email, password, givenName, familyName: others.join(' '), country });
  return account ? endSignedIn(account) : 'There is an account with this address already.';
}

/**
 * Ends the sign-in or sign-up with an error code that the app understands: "cancel" makes the app return to the
 * previous page, and "sign_up" makes it open the sign-up form.
 */
function endWithError(error: string): JourneyResult {
  return { error, error_description: `referral:${error}` };
}

function endSignedIn({ id }: Account): JourneyResult {
  return { login: { accountId: id } };
}
