/// <reference lib="webworker" />

/** Renews the access tokens of signed-in shoppers. Part of the service worker. */

declare const self: ServiceWorkerGlobalScope;

/**
 * The responses that no page has received yet, by the body of their request. They contain tokens, so they are only kept
 * in memory.
 */
const pendingResponses = new Map<string, Promise<Response>>();
/**
 * How long the server may take to respond, how long a page may take to store the new tokens, and how long the response
 * then waits for the next page if the first one was closed. Browsers stop a service worker after some minutes.
 * The page waits a little longer than `serverTimeoutMs`. Otherwise its second attempt would get the lost response of
 * the first one.
 */
const [serverTimeoutMs, storingTimeMs, nextPageTimeMs] = [28_000, 10_000, 200_000];

/**
 * Sends a request for new tokens only once, because a refresh token may work only once. If the page is closed or
 * reloaded before the response arrives, the next page gets this response.
 */
export function renewTokensOnce(event: FetchEvent): void {
  const asking = event.request
    .text()
    .then((sent) => ({ sent, answer: pendingResponses.get(sent) ?? requestRenewal(event.request, sent) }));
  event.respondWith(asking.then(async ({ answer }) => (await answer).clone()));
  event.waitUntil(asking.then(({ sent, answer }) => keepResponseForNextPage(sent, answer, event.clientId)));
}

function requestRenewal({ url, headers }: Request, sent: string): Promise<Response> {
  const signal = AbortSignal.timeout(serverTimeoutMs);
  const answer = fetch(url, { method: 'POST', headers, body: sent, signal });
  pendingResponses.set(sent, answer);
  return answer;
}

async function keepResponseForNextPage(sent: string, answer: Promise<Response>, page: string): Promise<void> {
  const isGiven = await answer.then(({ ok }) => ok).catch(() => false);
  if (isGiven) await delay(storingTimeMs);
  if (isGiven && !(await self.clients.get(page))) await delay(nextPageTimeMs);
  if (pendingResponses.get(sent) === answer) pendingResponses.delete(sent);
}

function delay(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
