import type { IncomingMessage, ServerResponse } from 'node:http';
import type Provider from 'oidc-provider';
import { cutJourneyFromUrl, type Journey } from './journey';
import { type FormState, signInPage, signUpPage } from './pages';
import { createAuthorizationServer } from './provider';
import { type Fields, signIn, signUp } from './signing';

interface IdentityRequest {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly body: (request: IncomingMessage) => Promise<string>;
}

/**
 * Handles all requests below /api/identity/: those to the authorization server, and the pages for signing in and
 * signing up.
 */
export async function handleIdentityRequest(
  { url, request, body }: IdentityRequest,
  response: ServerResponse,
): Promise<void> {
  const journey = cutJourneyFromUrl(request);
  if (!journey) return void response.writeHead(404).end();
  // Removes the session cookie of the authorization server. Only the app remembers who is signed in, so the next person
  // who signs in on this phone has to enter a password.
  request.headers.cookie = request.headers.cookie?.replace(/\b_session[^;]*;?/g, '');

  const provider = findOrCreateProvider(url.origin);
  if (!request.url?.startsWith('/sign-in/')) return provider.callback()(request, response);
  return handleForm({ provider, journey, request, body }, response);
}

let latest: { readonly origin: string; readonly provider: Provider } | undefined;

/**
 * Returns the authorization server for an origin, such as "http://localhost:5173". The URLs of an authorization server
 * contain the origin, so a request with another origin needs a new server.
 */
function findOrCreateProvider(origin: string): Provider {
  if (latest?.origin !== origin) latest = { origin, provider: createAuthorizationServer(origin) };
  return latest.provider;
}

interface FormRequest extends Pick<IdentityRequest, 'request' | 'body'> {
  readonly provider: Provider;
  readonly journey: Journey;
}

/** Shows the form for signing in or signing up, and handles the submitted form. */
async function handleForm({ provider, journey, request, body }: FormRequest, response: ServerResponse): Promise<void> {
  // This call fails if the shopper has already signed in and then gone back to the form. In this case, the app opens.
  const interaction = await provider.interactionDetails(request, response).catch(() => undefined);
  if (!interaction) return void response.writeHead(303, { location: '/' }).end();
  // The app has opened the form with these parameters.
  const { phone: phoneId = '', ui_locales: language = 'en' } = interaction.params as Fields;
  if (request.method !== 'POST') return sendForm(journey, { language }, response);

  const fields: Fields = Object.fromEntries(new URLSearchParams(await body(request)));
  const result = isSignUp(journey) ? signUp(fields, journey) : signIn(fields, journey, phoneId);
  if ('fault' in result) return sendForm(journey, { ...fields, fault: result.fault, language }, response);
  return provider.interactionFinished(request, response, result.outcome);
}

function isSignUp({ name }: Journey): boolean {
  return name.startsWith('sign_up');
}

function sendForm(journey: Journey, state: FormState, response: ServerResponse): void {
  const page = isSignUp(journey) ? signUpPage(state) : signInPage(state);
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }).end(page);
}
