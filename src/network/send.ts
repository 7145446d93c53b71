import { timeLimits } from '../platform/timeLimits';
import type { NetworkDependencies, OutgoingRequest, Texts } from './dependencies';
import { anonymousHeaders, createRequestHeaders } from './headers';
import { isOwnBackend } from './ownBackend';

export interface ServerResponse {
  /** The URL that has responded. It differs from the requested URL after a redirect. */
  readonly url: URL;
  readonly status: number;
  readonly mediaType: string;
  readonly text: string;
  /** Whether the backend has refused the session, and the session couldn't be renewed. */
  readonly isSessionLost?: boolean;
}

const clients = {
  /** For the shop's own backend. The headers identify the shopper. */
  internalClientWithRetry: { isInternal: true, maxRetries: 3 },
  internalClientWithoutRetry: { isInternal: true, maxRetries: 0 },
  /** For hosts outside the shop. Requests to them have no headers that identify the shopper. */
  externalClientWithRetry: { isInternal: false, maxRetries: 3 },
} as const;
export type ClientName = keyof typeof clients;

/**
 * Sends a request and retries it where that is safe. After a failure, only a GET is sent again: any other request may
 * have reached the backend, and sending it twice could place an order twice. A request that was refused because of its
 * session has had no effect, so it is sent again once the session is renewed. Only the shop's own backend can cause
 * such a renewal.
 */
export async function sendWithLimitedRetriesWithinTimeout(
  request: OutgoingRequest,
  client: ClientName,
  dependencies: NetworkDependencies,
): Promise<ServerResponse> {
  const controller = new AbortController();
  // The timeout includes all retries.
  const { timeoutMs = request.file ? timeLimits.file : dependencies.settings().timeoutMs } = request;
  const timer = setTimeout(() => controller.abort(new Error(`No response after ${timeoutMs} ms.`)), timeoutMs);
  try {
    const { isInternal, maxRetries } = clients[client];
    const firstAttempt = { request, isInternal, retriesLeft: maxRetries, canRenewSession: true };
    return await sendAttempt(controller.signal, firstAttempt, dependencies);
  } finally {
    clearTimeout(timer);
  }
}

/** An attempt to send a request. Each retry is a new attempt. */
interface Attempt {
  readonly request: OutgoingRequest;
  readonly isInternal: boolean;
  readonly retriesLeft: number;
  /** False once the session has been renewed for this request. A second renewal wouldn't help. */
  readonly canRenewSession: boolean;
}

/** Sends a request once. If the error or the response is a reason to send it again, starts another attempt. */
async function sendAttempt(
  signal: AbortSignal,
  attempt: Attempt,
  dependencies: NetworkDependencies,
): Promise<ServerResponse> {
  const { request, isInternal, retriesLeft, canRenewSession } = attempt;
  const retry = (changes: Partial<Attempt> = {}) =>
    sendAttempt(signal, { ...attempt, retriesLeft: retriesLeft - 1, ...changes }, dependencies);

  const headers = isInternal ? await createRequestHeaders(request, dependencies) : anonymousHeaders;
  const response = await sendOnce(request, headers, dependencies, signal).catch((error) => {
    const mayRetry = retriesLeft > 0 && !signal.aborted && isSafeToRetry(request, error);
    if (!mayRetry) throw error;
    return undefined;
  });
  if (!response) return retry();
  if (retriesLeft === 0) return response;

  const reason = await findReasonToRetry(response, request, isInternal, dependencies);
  if (reason === 'failure') return retry();
  // The redirect was followed without the shopper's headers. Its target belongs to the shop, so the request is sent
  // there again with these headers.
  if (reason === 'redirect') return retry({ request: { ...request, url: response.url } });
  if (reason === 'session' && canRenewSession) {
    const isRenewed = await dependencies.renewSession(headers.get('x-token') ?? '');
    return isRenewed ? retry({ canRenewSession: false }) : { ...response, isSessionLost: true };
  }
  return response;
}

/** Returns why a request should be sent again after this response. Undefined if the response is the final one. */
async function findReasonToRetry(
  response: ServerResponse,
  request: OutgoingRequest,
  isInternal: boolean,
  dependencies: NetworkDependencies,
): Promise<'redirect' | 'session' | 'failure' | undefined> {
  const isFromOwnBackend = async () => isInternal && (await isOwnBackend(response.url, dependencies));
  const wasRedirected = response.url.href !== request.url.href;
  if (wasRedirected && (await isFromOwnBackend())) return 'redirect';
  if (isInternal && response.status === 401) return (await isFromOwnBackend()) ? 'session' : undefined;
  return request.method === 'GET' && !isSuccessOrMissingPage(response) ? 'failure' : undefined;
}

function isSafeToRetry({ method }: OutgoingRequest, error: unknown): boolean {
  return method === 'GET' && !(error instanceof FailedRedirectError);
}

/** Whether a retry is pointless, because the request has succeeded or the page doesn't exist. */
function isSuccessOrMissingPage({ status }: ServerResponse): boolean {
  return (status >= 200 && status < 300) || status === 404 || status === 410;
}

/**
 * Thrown if a redirect has led to no response. The request isn't retried: the cause may be a redirect loop, and each
 * retry would send another 20 requests before the browser gives up.
 */
class FailedRedirectError extends Error {}

async function sendOnce(
  request: OutgoingRequest,
  headers: Headers,
  { fetch, onExchange }: NetworkDependencies,
  signal: AbortSignal,
): Promise<ServerResponse> {
  const startedAt = Date.now();
  const response = await fetchWithAnonymousRedirect(request, headers, fetch, signal).catch((error) => {
    onExchange?.({ request, headers, response: undefined, text: String(error), startedAt });
    throw error;
  });
  const text = createDecoderForCharset(response).decode(await response.arrayBuffer());
  onExchange?.({ request, headers, response, text, startedAt });
  return {
    url: new URL(response.url || request.url),
    status: response.status,
    mediaType: mediaTypeOf(response),
    text,
  };
}

/** Returns the content type without parameters such as the charset. It is empty if the response has no content type. */
export function mediaTypeOf({ headers }: Response): string {
  return (headers.get('content-type') ?? '').replace(/;.*/, '').trim().toLowerCase();
}

/**
 * Returns a decoder for the charset of the response. The default is UTF-8, also for a charset that the browser doesn't
 * know.
 */
function createDecoderForCharset({ headers }: Response): TextDecoder {
  try {
    return new TextDecoder(/charset="?([^\s;"]+)/i.exec(headers.get('content-type') ?? '')?.[1]);
  } catch {
    return new TextDecoder();
  }
}

/**
 * Downloads a file without retries, because the shopper can tap again. There is no time limit for the whole download,
 * but it fails when data stops arriving.
 */
export async function startDownloadWithStallTimeout(
  request: Pick<OutgoingRequest, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
): Promise<Response> {
  const headers = await createRequestHeaders(request, dependencies);
  const timeout = startRestartableTimeout(dependencies.settings().timeoutMs);
  const response = await fetchWithAnonymousRedirect(
    { method: 'GET', ...request },
    headers,
    dependencies.fetch,
    timeout.signal,
  );
  if (!response.ok || !response.body) throw new Error('Failed to download file');
  const watchProgress = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, output) {
      timeout.restart();
      output.enqueue(chunk);
    },
    flush: timeout.clear,
  });
  return new Response(response.body.pipeThrough(watchProgress), response);
}

/** Starts a timeout that can be restarted whenever data arrives. When the time is up, `signal` aborts the download. */
function startRestartableTimeout(timeoutMs: number) {
  const controller = new AbortController();
  const abort = () => controller.abort(new Error('The download has stalled.'));
  let timer = setTimeout(abort, timeoutMs);
  const clear = () => clearTimeout(timer);
  const restart = () => {
    clear();
    timer = setTimeout(abort, timeoutMs);
  };
  return { signal: controller.signal, restart, clear };
}

async function fetchWithAnonymousRedirect(
  request: OutgoingRequest,
  headers: Headers,
  fetch: NetworkDependencies['fetch'],
  signal: AbortSignal,
): Promise<Response> {
  // With "follow", the browser would send the shopper's headers to any host that the redirect names. So a redirect is
  // followed by a second request, without these headers.
  const redirect = headers === anonymousHeaders ? 'follow' : 'manual';
  const response = await fetchWithKeepalive(request, { headers, redirect, signal }, fetch);
  if (response.type !== 'opaqueredirect') return response;
  if (request.method !== 'GET') throw new Error(`A ${request.method} can't be redirected.`);
  const anonymous = { headers: anonymousHeaders, redirect: 'follow', signal } as const;
  return fetchWithKeepalive(request, anonymous, fetch).catch(() => {
    throw new FailedRedirectError('The target of a redirect did not respond.');
  });
}

/**
 * Sends a request, with `keepalive` if its body is small enough. A change then reaches the backend even if the shopper
 * closes or reloads the page.
 */
async function fetchWithKeepalive(
  { method, url, form, file }: OutgoingRequest,
  options: RequestInit,
  fetch: NetworkDependencies['fetch'],
): Promise<Response> {
  const body = file ? createFormData(form, file) : form && new URLSearchParams(form);
  const size = String(body ?? '').length;
  const keepalive = method !== 'GET' && !file && keepaliveBytes + size < maxKeepaliveBytes;
  if (keepalive) keepaliveBytes += size;
  try {
    // The app has its own cache. The browser's cache could return an outdated response.
    return await fetch(url, { ...options, method, body, cache: 'no-store', keepalive });
  } finally {
    if (keepalive) keepaliveBytes -= size;
  }
}

/**
 * How many bytes may be sent with `keepalive` at the same time. Browsers allow 64 KiB in total, and outside services
 * need a part of that.
 */
const maxKeepaliveBytes = 40_000;
let keepaliveBytes = 0;

function createFormData(form: Texts = {}, file: File): FormData {
  const data = new FormData();
  for (const [name, value] of Object.entries(form)) data.set(name, value);
  data.set('file', file);
  return data;
}
