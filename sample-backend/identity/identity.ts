import type { IncomingMessage, ServerResponse } from 'node:http';
import type Provider from 'oidc-provider';
import { type Account, accountFor, addAccount } from './accounts';
import { enterJourney, type Journey } from './journey';
import { signInPage, signUpPage } from './pages';
import { createProvider } from './provider';

interface Incoming {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly body: (request: IncomingMessage) => Promise<string>;
}

let latest: { readonly origin: string; readonly provider: Provider } | undefined;

/** Everything below /api/identity/: the authorization server and the pages on which people sign in. */
export async function identify({ url, request, body }: Incoming, response: ServerResponse): Promise<void> {
  const journey = enterJourney(request);
  if (!journey) return void response.writeHead(404).end();
  if (latest?.origin !== url.origin) latest = { origin: url.origin, provider: createProvider(url.origin) };
  const { provider } = latest;
  if (!request.url?.startsWith('/sign-in/')) return provider.callback()(request, response);

  const isKnown = await provider.interactionDetails(request, response).catch(() => undefined);
  // The shopper has come back to a page that has done its work.
  if (!isKnown) return void response.writeHead(303, { location: '/' }).end();
  const fields = request.method === 'POST' ? Object.fromEntries(new URLSearchParams(await body(request))) : undefined;
  const answer = fields ? answerTo(fields, journey) : pageOf(journey)({});
  if (typeof answer !== 'string') return provider.interactionFinished(request, response, answer);
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }).end(answer);
}

type Fields = Readonly<Record<string, string>>;

function pageOf({ name }: Journey) {
  return name.startsWith('sign_up') ? signUpPage : signInPage;
}

/** The page once more, with what is wrong; or how the journey ends. */
function answerTo(fields: Fields, journey: Journey) {
  const { email = '', password = '', name = '', end } = fields;
  // The app knows what such an error leads to.
  if (end) return { error: end, error_description: `referral:${end}` };
  if (pageOf(journey) === signInPage) {
    const account = accountFor(email, password);
    return account
      ? signedIn(account)
      : signInPage({ ...fields, fault: 'This address and password don’t belong together.' });
  }
  if (!/.@./.test(email) || password.length < 8 || !name.trim()) {
    return signUpPage({
      ...fields,
      fault: 'Please tell us your name, your address and a password of 8 characters or more.',
    });
  }
  const [givenName = '', ...others] = name.trim().split(/\s+/);
  const country = journey.country ?? null;
  const account = addAccount({ email, password, givenName, familyName: others.join(' '), country });
  return account
    ? signedIn(account)
    : signUpPage({ ...fields, fault: 'There is an account with this address already.' });
}

function signedIn({ id }: Account) {
  return { login: { accountId: id } };
}
