import type { InteractionResults } from 'oidc-provider';
import { type Account, addAccount, findAccountByPassword } from './accounts';
import type { Journey } from './journey';

export type Fields = Readonly<Record<string, string>>;

/**
 * The result of a submitted sign-in or sign-up form: either the outcome, which is passed to the authorization server,
 * or an error message to show in the form.
 */
type FormResult = { readonly outcome: InteractionResults } | { readonly fault: string };

/**
 * When somebody tries to sign in with an account from another country, this map stores the home country of the account
 * under the ID of the phone.
 */
export const homeCountryByPhone = new Map<string, string>();

export function signIn({ email = '', password = '', end }: Fields, journey: Journey, phoneId: string): FormResult {
  if (end) return createErrorResult(end);
  const account = findAccountByPassword(email, password);
  if (!account) return { fault: 'This address and password don’t belong together.' };
  const { country } = account;
  // The app refuses an account from another country, and opens the page for language and country. That page then offers
  // the country that is stored here.
  if (country && country !== journey.country) homeCountryByPhone.set(phoneId, country);
  else homeCountryByPhone.delete(phoneId);
  return createSignedInResult(account);
}

export function signUp({ email = '', password = '', name = '', end }: Fields, journey: Journey): FormResult {
  if (end) return createErrorResult(end);
  const [givenName = '', ...others] = name.trim().split(/\s+/);
  if (!/.@./.test(email) || givenName === '') return { fault: 'Please tell us your name and your address.' };
  if (password.length < 8) return { fault: 'The password needs 8 characters or more.' };
  const country = journey.country ?? null;
  const account = addAccount({ email, password, givenName, familyName: others.join(' '), country });
  return account ? createSignedInResult(account) : { fault: 'There is an account with this address already.' };
}

/**
 * Ends the sign-in or sign-up with an error code for the app. After "cancel", the app returns to the previous page.
 * After "sign_up", it opens the sign-up form.
 */
function createErrorResult(error: string): FormResult {
  return { outcome: { error, error_description: `referral:${error}` } };
}

function createSignedInResult({ id }: Account): FormResult {
  return { outcome: { login: { accountId: id } } };
}
