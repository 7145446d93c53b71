import { requestHeaders } from './headers';
import type { NetworkParts, Texts } from './parts';

export interface OutgoingRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  readonly address: URL;
  /** The form to send; a GET has none. */
  readonly form?: Texts | undefined;
}

export interface ServerAnswer {
  readonly status: number;
  readonly mediaType: string;
  readonly text: string;
}

const mostRepetitions = 3;
/** Longer than this, nobody waits for an answer, repetitions included. */
const timeLimit = 20_000;

/**
 * Sends a request until there is an answer to pass on. Only a GET is sent again after a failure: anything else may
 * have reached the backend, and would place an order twice. A request that was refused for its session has done
 * nothing yet, so it is repeated once the session is renewed.
 */
export async function send(request: OutgoingRequest, parts: NetworkParts): Promise<ServerAnswer> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(new Error(`No answer after ${timeLimit} ms.`)), timeLimit);
  try {
    return await sendWithin(limit.signal, request, parts);
  } finally {
    clearTimeout(timer);
  }
}

async function sendWithin(limit: AbortSignal, request: OutgoingRequest, parts: NetworkParts): Promise<ServerAnswer> {
  let renewed = false;
  for (let repetitions = 0; ; repetitions++) {
    const mayRepeat = repetitions < mostRepetitions;
    const headers = await requestHeaders(request.address, parts);
    const answer = await attempt(request, headers, parts.fetch, limit).catch((error) => {
      if (request.method === 'GET' && mayRepeat && !limit.aborted) return undefined;
      throw error;
    });
    if (!answer) continue;
    if (answer.status === 401) {
      if (renewed || !mayRepeat || !(await parts.renewSession())) return answer;
      renewed = true;
    } else if (request.method !== 'GET' || !mayRepeat || (answer.status >= 200 && answer.status < 300)) {
      return answer;
    }
  }
}

async function attempt(
  { method, address, form }: OutgoingRequest,
  headers: Headers,
  fetch: NetworkParts['fetch'],
  signal: AbortSignal,
): Promise<ServerAnswer> {
  const response = await fetch(address, {
    method,
    headers,
    body: form && new URLSearchParams(form),
    // The app has a cache of its own; what is asked for here must come from the backend.
    cache: 'no-store',
    signal,
  });
  const contentType = response.headers.get('content-type') ?? '';
  const charset = /charset="?([^\s;"]+)/i.exec(contentType)?.[1] ?? 'utf-8';
  return {
    status: response.status,
    mediaType: contentType.replace(/;.*/, '').trim().toLowerCase(),
    text: new TextDecoder(charset).decode(await response.arrayBuffer()),
  };
}
