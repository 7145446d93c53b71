/// <reference lib="webworker" />

/* New tokens for whoever is signed in. Part of the service worker. */

declare const self: ServiceWorkerGlobalScope;

/** By what was sent: the answers that no page has yet. They are nowhere but in memory. */
const pendingResponses = new Map<string, Promise<Response>>();
/**
 * The server has so long, the page to store what it gets, and the next page to ask. Browsers let a worker go on for some
 * minutes without one. The page waits a little longer for the server: when it asks again, it must not get what is lost. In
 * milliseconds.
 */
const [serverTimeoutMs, storingTimeMs, nextPageTimeMs] = [28_000, 10_000, 200_000];

/**
 * A refresh token may work only once. When its page is closed or loaded anew before the answer is there, the next page
 * gets that.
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
