/// <reference lib="webworker" />

/** Renews the access tokens of signed-in shoppers. Part of the service worker. */

declare const self: ServiceWorkerGlobalScope;

/**
 * Responses that a page may still need, keyed by the body of the request. The responses contain tokens, so they are
 * kept only in memory.
 */
const pendingResponses = new Map<string, Promise<Response>>();
/**
 * How long the service worker waits for the server. The page's own timeout is a little longer, so the service worker
 * has already given up on the first request when the page tries again. Otherwise the second attempt would wait for the
 * first response, which may never arrive.
 */
const serverTimeoutMs = 28_000;
/** How long a page may take to store the new tokens. */
const storingTimeMs = 10_000;
/**
 * How long to keep a response after the page that requested it has closed, so that the next page can use it. A longer
 * time would have no effect, because browsers stop a service worker after a few minutes.
 */
const nextPageTimeMs = 200_000;

/**
 * Sends a request for new tokens only once, because a refresh token may work only once. If the page is closed or
 * reloaded before the response arrives, the next page gets this response.
 */
export function answerTokenRenewalAndKeepResponse(event: FetchEvent): void {
  const renewal = event.request.text().then((body) => {
    return { body, response: pendingResponses.get(body) ?? requestRenewal(event.request, body) };
  });
  event.respondWith(renewal.then(async ({ response }) => (await response).clone()));
  event.waitUntil(renewal.then(({ body, response }) => keepResponseForNextPage(body, response, event.clientId)));
}

function requestRenewal({ url, headers }: Request, body: string): Promise<Response> {
  const signal = AbortSignal.timeout(serverTimeoutMs);
  const response = fetch(url, { method: 'POST', headers, body, signal });
  pendingResponses.set(body, response);
  return response;
}

/**
 * Keeps a response with new tokens in memory until the page that requested the tokens has had time to store them. If
 * that page has closed, waits longer, so that the next page can take the tokens from the response.
 */
async function keepResponseForNextPage(body: string, response: Promise<Response>, pageId: string): Promise<void> {
  const isSuccessful = await response.then(({ ok }) => ok).catch(() => false);
  if (isSuccessful) {
    await delay(storingTimeMs);
    const isPageClosed = !(await self.clients.get(pageId));
    if (isPageClosed) await delay(nextPageTimeMs);
  }
  if (pendingResponses.get(body) === response) pendingResponses.delete(body);
}

function delay(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
