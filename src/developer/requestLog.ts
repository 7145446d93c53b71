import type { Exchange } from '../network/parts';
import { masked } from '../records/masked';
import { Log, maskedForm } from './log';

/** A request of the app with its answer, as developers look at it. */
export interface NetworkLogEntry {
  /** -1 when there was no answer. */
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

export class RequestLog extends Log<NetworkLogEntry> {
  readonly record = ({ request, headers, response, text, startedAt }: Exchange): void => {
    const { method, address, form = {}, secretKeys = [] } = request;
    this.add({
      statusCode: response?.status ?? -1,
      milliseconds: Date.now() - startedAt,
      url: masked(address.href),
      method,
      requestHeaders: JSON.stringify(masked(Object.fromEntries(headers))),
      responseHeaders: JSON.stringify(masked(Object.fromEntries(response?.headers ?? []))),
      responseBody: masked(text),
      requestBody: method === 'GET' ? '' : JSON.stringify(maskedForm(form, secretKeys)),
      requestTime: new Date(startedAt).toISOString(),
      contentLength: new TextEncoder().encode(text).length,
    });
  };
}
