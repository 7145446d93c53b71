import { appInfo } from '../../platform/appInfo';
import { buildSettings } from '../../platform/buildSettings';
import { installationId } from '../../platform/settings';
import type { JsonMap } from '../../records/kinds';
import { masked } from '../../records/masked';
import { isGranted } from '../consent/gate';
import { withoutNothing } from './eventRules';
import type { Incident, Incidents } from './incidents';
import { Outbox } from './outbox';
import type { OutsideParts } from './parts';
import { post } from './service';
import type { UserTraits } from './traits';

/** Tells a monitoring service of errors and slow requests, in the JSON form of OpenTelemetry. */
export class Monitoring {
  readonly #outbox: Outbox<Incident>;
  #user: JsonMap = {};

  constructor(
    readonly parts: OutsideParts,
    readonly incidents: Incidents,
  ) {
    this.#outbox = new Outbox({ ...parts, send: (incidents) => this.#send(incidents) });
  }

  /** It hears nothing of what happened while it was not allowed to. */
  async begin(): Promise<void> {
    const mayLeave = () => isGranted('performance', this.parts);
    const isAllowed = await mayLeave();
    if (!isAllowed) this.#user = {};
    this.incidents.follow(isAllowed ? (incident) => void this.#outbox.add(incident, mayLeave) : undefined);
  }

  async identify({ userId, uniqueUserId, city, state, country, accountIds }: UserTraits): Promise<void> {
    if (!(await isGranted('performance', this.parts))) return;
    this.#user = {
      'enduser.id': userId,
      unique_user_id: uniqueUserId,
      userId,
      city,
      state,
      country,
      last_active: new Date().toISOString(),
      user_coupon_id: accountIds[0],
    };
  }

  forget(): void {
    this.#user = {};
  }

  flush(): Promise<void> {
    return this.#outbox.flush();
  }

  async #send(incidents: readonly Incident[]): Promise<void> {
    const { endpoint } = await this.parts.sections.read('monitoring');
    const { monitoringToken: secret } = buildSettings();
    if (typeof endpoint !== 'string' || !endpoint || !secret) return;
    const resource = {
      attributes: attributes({
        'service.name': appInfo.name,
        'service.version': appInfo.version,
        'service.instance.id': installationId(this.parts.device.store),
        'os.name': appInfo.os,
        ...this.#user,
      }),
    };
    const scope = { name: appInfo.packageName };
    const send = (path: string, content: object) =>
      post({ address: `${endpoint}/v1/${path}`, secret, content, report: this.parts.report });
    const logRecords = incidents.flatMap(logRecord);
    const spans = incidents.flatMap(span);
    if (logRecords.length > 0) {
      await send('logs', { resourceLogs: [{ resource, scopeLogs: [{ scope, logRecords }] }] });
    }
    if (spans.length > 0) await send('traces', { resourceSpans: [{ resource, scopeSpans: [{ scope, spans }] }] });
  }
}

function logRecord(incident: Incident): object[] {
  if (incident.kind !== 'error') return [];
  const { at, error } = incident;
  const { name, message, stack } =
    error instanceof Error ? error : { name: 'Error', message: String(error), stack: '' };
  const details = { 'exception.type': name, 'exception.message': message, 'exception.stacktrace': stack };
  return [
    {
      timeUnixNano: nanoseconds(at),
      severityNumber: 17,
      severityText: 'ERROR',
      body: { stringValue: masked(message) },
      attributes: attributes(masked(details)),
    },
  ];
}

function span(incident: Incident): object[] {
  if (incident.kind !== 'request') return [];
  const { at, endedAt, trace, method, address, status } = incident;
  const [, traceId, spanId] = trace.split('-');
  return [
    {
      traceId,
      spanId,
      name: method,
      kind: 3,
      startTimeUnixNano: nanoseconds(at),
      endTimeUnixNano: nanoseconds(endedAt),
      attributes: attributes({
        'http.request.method': method,
        'url.full': address,
        'http.response.status_code': status,
      }),
      status: status >= 400 ? { code: 2 } : {},
    },
  ];
}

function nanoseconds(milliseconds: number): string {
  return `${milliseconds}000000`;
}

function attributes(values: JsonMap): object[] {
  return Object.entries(withoutNothing(values)).map(([key, value]) => ({
    key,
    value: typeof value === 'number' ? { intValue: String(value) } : { stringValue: String(value) },
  }));
}
