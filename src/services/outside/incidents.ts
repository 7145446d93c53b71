import type { Exchange } from '../../network/dependencies';
import { createTraceparent } from './identifiers';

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
const maxEarlyIncidents = 50;

export class Incidents {
  private early: Incident[] = [];
  private listener: ((incident: Incident) => void) | undefined;

  readonly recordError = (error: unknown): void => {
    this.record({ kind: 'error', at: Date.now(), error });
  };

  /** Starts a clock; the result stops it. */
  readonly startTimer = (name: string) => {
    const at = Date.now();
    const trace = createTraceparent();
    return () => this.record({ kind: 'wait', at, endedAt: Date.now(), trace, name: name.replace(/\?.*/s, '') });
  };

  readonly recordRequest = ({ request, headers, response, startedAt }: Exchange): void => {
    const trace = headers.get('traceparent');
    const { method, url } = request;
    if (!trace || !response) return;
    this.record({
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
  setListener(take: ((incident: Incident) => void) | undefined): void {
    const early = this.early;
    this.early = [];
    this.listener = take ?? (() => {});
    for (const incident of early) this.listener(incident);
  }

  private record(incident: Incident): void {
    if (this.listener) this.listener(incident);
    else this.early = [...this.early, incident].slice(-maxEarlyIncidents);
  }
}
