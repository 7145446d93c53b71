import type { IncomingMessage, ServerResponse } from 'node:http';
import type Provider from 'oidc-provider';
import { readJourneyAndShortenUrl } from './journey';
import { signInPage, signUpPage } from './pages';
import { createAuthorizationServer } from './provider';
import { type Fields, signInOrExplain, signUpOrExplain } from './signing';

interface IdentityRequest {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly body: (request: IncomingMessage) => Promise<string>;
}

let latest: { readonly origin: string; readonly provider: Provider } | undefined;

/**
 * Handles all requests below /api/identity/: those to the authorization server, and the pages for signing in and
 * signing up.
 */
export async function handleIdentityRequest(
  { url, request, body }: IdentityRequest,
  response: ServerResponse,
): Promise<void> {
  const journey = readJourneyAndShortenUrl(request);
  if (!journey) return void response.writeHead(404).end();
  // Removes the session cookie of the authorization server. Only the app remembers who is signed in, so the next person
  // who signs in on this phone has to enter a password.
  request.headers.cookie = request.headers.cookie?.replace(/\b_session[^;]*;?/g, '');

  if (latest?.origin !== url.origin) latest = { origin: url.origin, provider: createAuthorizationServer(url.origin) };
  const { provider } = latest;
  if (!request.url?.startsWith('/sign-in/')) return provider.callback()(request, response);

  const asked = await provider.interactionDetails(request, response).catch(() => undefined);
  // The shopper has gone back to a sign-in page after signing in.
  if (!asked) return void response.writeHead(303, { location: '/' }).end();
  const isNew = journey.name.startsWith('sign_up');
  const sent = Object.fromEntries(new URLSearchParams(await body(request)));
  const fields: Fields = { ...sent, phone: String(asked.params.phone ?? '') };
  const end = request.method === 'POST' ? (isNew ? signUpOrExplain : signInOrExplain)(fields, journey) : undefined;
  if (typeof end === 'object') return provider.interactionFinished(request, response, end);
  const page = (isNew ? signUpPage : signInPage)({ ...fields, fault: end, language: String(asked.params.ui_locales) });
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }).end(page);
}
