import type { Exchange } from '../../network/dependencies';
import { createTraceparent } from './identifiers';

/** Something that the monitoring service may record. Times are in milliseconds since 1970. */
export type Incident =
  | { readonly kind: 'error'; readonly at: number; readonly error: unknown }
  | {
      readonly kind: 'request';
      readonly at: number;
      readonly endedAt: number;
      /** The W3C trace to which the request belongs: "00-TRACE-SPAN-01". */
      readonly trace: string;
      readonly method: string;
      /** The URL without its query, which can contain data about the shopper. */
      readonly address: string;
      readonly status: number;
    }
  | {
      /** The shopper has waited for a response, from `at` to `endedAt`. */
      readonly kind: 'wait';
      readonly at: number;
      readonly endedAt: number;
      readonly trace: string;
      readonly name: string;
    };

/** The maximum number of incidents to keep until the monitoring code has loaded, which happens after the first page. */
const maxEarlyIncidents = 50;

export class Incidents {
  private early: Incident[] = [];
  private listener: ((incident: Incident) => void) | undefined;

  readonly recordError = (error: unknown): void => {
    this.passToListenerOrKeep({ kind: 'error', at: Date.now(), error });
  };

  /** Starts measuring how long the shopper waits. Returns a function that ends the measurement. */
  readonly startTimer = (name: string) => {
    const at = Date.now();
    const trace = createTraceparent();
    return () =>
      this.passToListenerOrKeep({
        kind: 'wait',
        at,
        endedAt: Date.now(),
        trace,
        name: name.replace(/\?.*/s, ''),
      });
  };

  readonly recordRequest = ({ request, headers, response, startedAt }: Exchange): void => {
    const trace = headers.get('traceparent');
    const { method, url } = request;
    if (!trace || !response) return;
    this.passToListenerOrKeep({
      kind: 'request',
      at: startedAt,
      endedAt: Date.now(),
      trace,
      method,
      address: url.origin + url.pathname,
      status: response.status,
    });
  };

  /**
   * Sets the listener for incidents, and passes the earlier ones to it. If `listener` is undefined, all incidents are
   * discarded.
   */
  setListener(listener: (incident: Incident) => void = () => {}): void {
    const early = this.early;
    this.early = [];
    this.listener = listener;
    for (const incident of early) listener(incident);
  }

  private passToListenerOrKeep(incident: Incident): void {
    if (this.listener) this.listener(incident);
    else this.early = [...this.early, incident].slice(-maxEarlyIncidents);
  }
}
