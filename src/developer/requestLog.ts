import { Listeners } from '../engine/state/listeners';
import type { Exchange } from '../network/parts';
import { mask, masked } from '../records/masked';

/** A request of the app with its answer, as developers look at it. Nothing secret is in it. */
export interface NetworkLogEntry {
  readonly statusCode: number;
  readonly milliseconds: number;
  readonly url: string;
  readonly method: string;
  readonly requestHeaders: string;
  readonly responseHeaders: string;
  readonly responseBody: string;
  readonly requestBody: string;
  readonly requestTime: string;
  /** In bytes. */
  readonly contentLength: number;
}

const longest = 50;

/** The latest requests, oldest first. */
export class RequestLog {
  readonly entries: NetworkLogEntry[] = [];
  readonly changes = new Listeners();

  readonly record = ({ request, headers, response, text, startedAt }: Exchange): void => {
    const { method, address, form = {}, secretKeys = [] } = request;
    const fields = Object.entries(form).map(([key, value]) => [key, secretKeys.includes(key) ? mask : value]);
    this.entries.push({
      statusCode: response.status,
      milliseconds: Date.now() - startedAt,
      url: masked(address.href),
      method,
      requestHeaders: JSON.stringify(masked(Object.fromEntries(headers))),
      responseHeaders: JSON.stringify(masked(Object.fromEntries(response.headers))),
      responseBody: masked(text),
      requestBody: method === 'GET' ? '' : JSON.stringify(masked(Object.fromEntries(fields))),
      requestTime: new Date(startedAt).toISOString(),
      contentLength: new TextEncoder().encode(text).length,
    });
    if (this.entries.length > longest) this.entries.shift();
    this.changes.tell();
  };

  clear(): void {
    this.entries.length = 0;
    this.changes.tell();
  }
}
