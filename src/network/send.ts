import { timeLimits } from '../platform/timeLimits';
import type { NetworkDependencies, OutgoingRequest, Texts } from './dependencies';
import { anonymousHeaders, requestHeaders } from './headers';
import { isOwnBackend } from './ownBackend';

export interface ServerResponse {
  /** Where it came from in the end: the request may have been redirected. */
  readonly url: URL;
  readonly status: number;
  readonly mediaType: string;
  readonly text: string;
  /** The backend refuses who asks, and nobody gives them another token. */
  readonly isSessionLost?: boolean;
}

const clients = {
  /** For the shop's own backend, which learns who asks. */
  internalClientWithRetry: { isInternal: true, maxRetries: 3 },
  internalClientWithoutRetry: { isInternal: true, maxRetries: 0 },
  /** For anybody else. */
  externalClientWithRetry: { isInternal: false, maxRetries: 3 },
} as const;
export type ClientName = keyof typeof clients;

/**
 * Sends a request until there is an answer to pass on. Only a GET is sent again after a failure: anything else may
 * have reached the backend, and would place an order twice. A request that was refused for its session has done
 * nothing yet, so it is repeated once the session is renewed; other hosts than the shop's own know nothing of it.
 */
export async function sendWithRetries(
  request: OutgoingRequest,
  client: ClientName,
  dependencies: NetworkDependencies,
): Promise<ServerResponse> {
  const limit = new AbortController();
  // Longer than this, nobody waits for an answer, repetitions included.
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
      // It came there without the shopper's headers. Now it is asked there directly.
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

/** What isn't there won't be there a moment later, and whoever waits for it had better know. */
function isFinal({ status }: ServerResponse): boolean {
  return (status >= 200 && status < 300) || status === 404 || status === 410;
}

/** Browsers follow a circle twenty times before they say that it failed. It isn't begun again. */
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

/** Without what stands behind it, such as the charset; empty when there is none. */
export function mediaTypeOf({ headers }: Response): string {
  return (headers.get('content-type') ?? '').replace(/;.*/, '').trim().toLowerCase();
}

/** Without a charset that browsers know, it is UTF-8. */
function decoderFor({ headers }: Response): TextDecoder {
  try {
    return new TextDecoder(/charset="?([^\s;"]+)/i.exec(headers.get('content-type') ?? '')?.[1]);
  } catch {
    return new TextDecoder();
  }
}

/**
 * A file as it arrives. It is not asked for again: whoever wants it taps once more. It may take its time, but fails when
 * nothing more of it comes.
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
    // The app has a cache of its own; what is asked for here must come from the backend.
    const answer = fetch(url, { method, headers: own, body, cache: 'no-store', redirect, signal, keepalive });
    return answer.finally(() => {
      if (keepalive) keepaliveBytes -= size;
    });
  };
  // The browser would take the shopper's headers along to any host, and doesn't say beforehand which one it is.
  const response = await send(headers, headers === anonymousHeaders ? 'follow' : 'manual');
  if (response.type !== 'opaqueredirect') return response;
  if (method !== 'GET') throw new Error(`A ${method} can't be redirected.`);
  return send(anonymousHeaders, 'follow').catch(() => {
    throw new FailedRedirectError('The backend sends on to where no answer comes from.');
  });
}

/**
 * What the shopper has changed reaches the backend even when they close or reload the page in that moment. Browsers refuse
 * more than 64 KiB of it at once, and outside services have a part of that.
 */
const maxKeepaliveBytes = 40_000;
let keepaliveBytes = 0;

function createFormData(form: Texts = {}, file: File): FormData {
  const data = new FormData();
  for (const [name, value] of Object.entries(form)) data.set(name, value);
  data.set('file', file);
  return data;
}
