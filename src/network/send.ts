import { timeLimits } from '../platform/timeLimits';
import type { NetworkDependencies, OutgoingRequest, Texts } from './dependencies';
import { anonymousHeaders, requestHeaders } from './headers';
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
  /** For all other hosts. The headers don't identify the shopper. */
  externalClientWithRetry: { isInternal: false, maxRetries: 3 },
} as const;
export type ClientName = keyof typeof clients;

/**
 * Sends a request and retries it where that is safe. After a failure, only a GET is sent again: any other request may
 * have reached the backend, and sending it twice could place an order twice. A request that was refused because of its
 * session has had no effect, so it is sent again once the session is renewed. Only the shop's own backend can cause
 * such a renewal.
 */
export async function sendWithRetries(
  request: OutgoingRequest,
  client: ClientName,
  dependencies: NetworkDependencies,
): Promise<ServerResponse> {
  const limit = new AbortController();
  // The timeout includes all retries.
  const { timeoutMs = request.file ? timeLimits.file : dependencies.settings().timeoutMs } = request;
  const timer = setTimeout(() => limit.abort(new Error(`No response after ${timeoutMs} ms.`)), timeoutMs);
  try {
    return await sendUntilAborted(limit.signal, request, client, dependencies);
  } finally {
    clearTimeout(timer);
  }
}

async function sendUntilAborted(
  limit: AbortSignal,
  asked: OutgoingRequest,
  client: ClientName,
  dependencies: NetworkDependencies,
): Promise<ServerResponse> {
  const { isInternal, maxRetries } = clients[client];
  let request = asked;
  let renewed = false;
  for (let repetitions = 0; ; repetitions++) {
    const mayRepeat = repetitions < maxRetries;
    const headers = isInternal ? await requestHeaders(request, dependencies) : anonymousHeaders;
    const answer = await sendOnce(request, headers, dependencies, limit).catch((error) => {
      if (request.method === 'GET' && mayRepeat && !limit.aborted && !(error instanceof FailedRedirectError))
        return undefined;
      throw error;
    });
    if (!answer) continue;
    if (!mayRepeat) return answer;
    const wasRedirected = answer.url.href !== request.url.href;
    if (isInternal && wasRedirected && (await isOwnBackend(answer.url, dependencies))) {
      // The redirect was followed without the shopper's headers. Its target belongs to the shop, so the request is sent
      // there again with these headers.
      request = { ...request, url: answer.url };
    } else if (isInternal && answer.status === 401) {
      if (renewed || !(await isOwnBackend(answer.url, dependencies))) return answer;
      renewed = await dependencies.renewSession(headers.get('x-token') ?? '');
      if (!renewed) return { ...answer, isSessionLost: true };
    } else if (request.method !== 'GET' || isFinal(answer)) {
      return answer;
    }
  }
}

/** Whether a retry is pointless, because the request has succeeded or the page doesn't exist. */
function isFinal({ status }: ServerResponse): boolean {
  return (status >= 200 && status < 300) || status === 404 || status === 410;
}

/**
 * A redirect that has led to no response. It is not retried: browsers follow a redirect loop 20 times before they
 * report an error.
 */
class FailedRedirectError extends Error {}

async function sendOnce(
  request: OutgoingRequest,
  headers: Headers,
  { fetch, onExchange }: NetworkDependencies,
  signal: AbortSignal,
): Promise<ServerResponse> {
  const startedAt = Date.now();
  const response = await fetchWithRedirect(request, headers, fetch, signal).catch((error) => {
    onExchange?.({ request, headers, response: undefined, text: String(error), startedAt });
    throw error;
  });
  const text = decoderFor(response).decode(await response.arrayBuffer());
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
function decoderFor({ headers }: Response): TextDecoder {
  try {
    return new TextDecoder(/charset="?([^\s;"]+)/i.exec(headers.get('content-type') ?? '')?.[1]);
  } catch {
    return new TextDecoder();
  }
}

/**
 * Downloads a file without retries, because the shopper can tap again. The whole download may take any time, but it
 * fails when no more data arrives.
 */
export async function download(
  request: Pick<OutgoingRequest, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
): Promise<Response> {
  const headers = await requestHeaders(request, dependencies);
  const limit = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const goOn = () => {
    clearTimeout(timer);
    timer = setTimeout(() => limit.abort(new Error('The download has stalled.')), dependencies.settings().timeoutMs);
  };
  goOn();
  const response = await fetchWithRedirect({ method: 'GET', ...request }, headers, dependencies.fetch, limit.signal);
  if (!response.ok || !response.body) throw new Error('Failed to download file');
  const watched = new TransformStream<Uint8Array, Uint8Array>({
    transform(part, sink) {
      goOn();
      sink.enqueue(part);
    },
    flush: () => clearTimeout(timer),
  });
  return new Response(response.body.pipeThrough(watched), response);
}

async function fetchWithRedirect(
  { method, url, form, file }: OutgoingRequest,
  headers: Headers,
  fetch: NetworkDependencies['fetch'],
  signal?: AbortSignal,
): Promise<Response> {
  const send = async (own: Headers, redirect: RequestRedirect) => {
    const body = file ? createFormData(form, file) : form && new URLSearchParams(form);
    const size = method === 'GET' || file ? maxKeepaliveBytes : String(body ?? '').length;
    const keepalive = keepaliveBytes + size < maxKeepaliveBytes;
    if (keepalive) keepaliveBytes += size;
    // The app has its own cache. The browser's cache could return an outdated response.
    const answer = fetch(url, { method, headers: own, body, cache: 'no-store', redirect, signal, keepalive });
    return answer.finally(() => {
      if (keepalive) keepaliveBytes -= size;
    });
  };
  // With "follow", the browser would send the shopper's headers to any host that the redirect names. So a redirect is
  // followed by a second request, without these headers.
  const response = await send(headers, headers === anonymousHeaders ? 'follow' : 'manual');
  if (response.type !== 'opaqueredirect') return response;
  if (method !== 'GET') throw new Error(`A ${method} can't be redirected.`);
  return send(anonymousHeaders, 'follow').catch(() => {
    throw new FailedRedirectError('The backend sends on to where no answer comes from.');
  });
}

/**
 * How many bytes may be sent with `keepalive` at the same time. Such requests reach the backend even if the shopper
 * closes or reloads the page. Browsers allow 64 KiB in total, and outside services need a part of that.
 */
const maxKeepaliveBytes = 40_000;
let keepaliveBytes = 0;

function createFormData(form: Texts = {}, file: File): FormData {
  const data = new FormData();
  for (const [name, value] of Object.entries(form)) data.set(name, value);
  data.set('file', file);
  return data;
}
