/*
 * Turns an exchange with the backend into a log entry of plain texts and numbers, with secrets
 * masked before the entry is stored. The inherited `add` then drops the oldest entry beyond the
 * limit and notifies the listeners.
 */
import type { Exchange } from '../network/dependencies';
import { maskSecrets } from '../records/maskSecrets';
import { maskSecretFieldsAndKnownSecrets, RecentEntriesLog } from './recentEntriesLog';

/** A request and its response, as the developer tools show them. */
export interface NetworkLogEntry {
  /** The HTTP status, or -1 if there was no response. */
  readonly statusCode: number;
  /**
   * Counted from the start of the request until `record` runs.
   */
  readonly milliseconds: number;
  readonly url: string;
  readonly method: string;
  readonly requestHeaders: string;
  readonly responseHeaders: string;
  readonly responseBody: string;
  /**
   * Empty for GET requests, even if they have a form.
   */
  readonly requestBody: string;
  readonly requestTime: string;
  /** The size of the response's text in bytes. */
  readonly contentLength: number;
}

export class RequestLog extends RecentEntriesLog<NetworkLogEntry> {
  /**
   * An arrow function in a field keeps its `this` when it is passed on as a callback.
   */
  readonly record = ({ request, headers, response, text, startedAt }: Exchange): void => {
    const { method, url, form = {}, secretKeys = [] } = request;
    this.add({
      statusCode: response?.status ?? -1,
      milliseconds: Date.now() - startedAt,
      url: maskSecrets(url.href),
      method,
      requestHeaders: JSON.stringify(maskSecrets(Object.fromEntries(headers))),
      responseHeaders: JSON.stringify(maskSecrets(Object.fromEntries(response?.headers ?? []))),
      responseBody: maskSecrets(text),
      requestBody: method === 'GET' ? '' : JSON.stringify(maskSecretFieldsAndKnownSecrets(form, secretKeys)),
      requestTime: new Date(startedAt).toISOString(),
      contentLength: new TextEncoder().encode(text).length,
    });
  };
}
