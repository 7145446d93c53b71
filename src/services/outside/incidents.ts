import type { Exchange } from '../../network/dependencies';
import { newTrace } from './identifiers';

/** What the monitoring service may hear of. Times are in milliseconds since 1970. */
export type Incident =
  | { readonly kind: 'error'; readonly at: number; readonly error: unknown }
  | {
      readonly kind: 'request';
      readonly at: number;
      readonly endedAt: number;
      /** The W3C trace that the request belongs to: "00-TRACE-SPAN-01". */
      readonly trace: string;
      readonly method: string;
      /** Without its query, which may tell of the shopper. */
      readonly address: string;
      readonly status: number;
    }
  | {
      /** So long a shopper has waited for an answer. */
      readonly kind: 'wait';
      readonly at: number;
      readonly endedAt: number;
      readonly trace: string;
      readonly name: string;
    };

/** The service's code comes after the first page; so much of what happened before is kept for it. */
const most = 50;

export class Incidents {
  private early: Incident[] = [];
  private take: ((incident: Incident) => void) | undefined;

  readonly error = (error: unknown): void => {
    this.add({ kind: 'error', at: Date.now(), error });
  };

  /** Starts a clock; the result stops it. */
  readonly measure = (name: string) => {
    const at = Date.now();
    const trace = newTrace();
    return () => this.add({ kind: 'wait', at, endedAt: Date.now(), trace, name: name.replace(/\?.*/s, '') });
  };

  readonly exchange = ({ request, headers, response, startedAt }: Exchange): void => {
    const trace = headers.get('traceparent');
    const { method, url } = request;
    if (!trace || !response) return;
    this.add({
      kind: 'request',
      at: startedAt,
      endedAt: Date.now(),
      trace,
      method,
      address: url.origin + url.pathname,
      status: response.status,
    });
  };

  /** Hands over what has happened so far, and all that follows. Without a listener everything is forgotten. */
  follow(take: ((incident: Incident) => void) | undefined): void {
    const early = this.early;
    this.early = [];
    this.take = take ?? (() => {});
    for (const incident of early) this.take(incident);
  }

  private add(incident: Incident): void {
    if (this.take) this.take(incident);
    else this.early = [...this.early, incident].slice(-most);
  }
}
