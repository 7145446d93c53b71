import { Listeners } from '../engine/state/listeners';
import type { Exchange } from '../network/parts';
import { isMap } from '../records/kinds';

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
const mask = '•••';
const secretNames = /token|secret|passw|passphrase|authorization|cookie|certificate|private_?key|api_?key|write_?key/i;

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

/** The same without what nobody may copy from a screen. Texts may hold JSON. */
export function masked<T>(value: T): T {
  return hidden(value) as T;
}

function hidden(value: unknown): unknown {
  if (typeof value === 'string') return hiddenText(value);
  if (Array.isArray(value)) return value.map(hidden);
  if (!isMap(value)) return value;
  const entries = Object.entries(value);
  return Object.fromEntries(entries.map(([key, own]) => [key, secretNames.test(key) && own ? mask : hidden(own)]));
}

function hiddenText(text: string): string {
  if (/^\s*[{[]/.test(text)) {
    try {
      return JSON.stringify(hidden(JSON.parse(text)));
    } catch {
      return text;
    }
  }
  // Addresses and forms: "...?code=abc&x=1".
  return text.replace(/([?&]|^)([\w%-]+)=([^&#]+)/g, (whole, before, key) =>
    secretNames.test(key) || key === 'code' ? `${before}${key}=${mask}` : whole,
  );
}
