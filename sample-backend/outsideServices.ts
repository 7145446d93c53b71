import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { database } from './database';
import { storePushSubscription } from './push';

/** Outside services that the app reports to, with the API keys that the app has to send. */
export const outsideServiceKeys = {
  analytics: 'sample-analytics',
  messages: 'sample-messages',
  attribution: 'sample-attribution',
  risk: 'sample-device-risk',
  monitoring: String(import.meta.env.VITE_MONITORING_TOKEN),
} as const;
type Service = keyof typeof outsideServiceKeys;

/** An event that the app has reported to an outside service. */
export interface ServiceReport {
  readonly service: Service;
  readonly operation: string;
  readonly details: Readonly<Record<string, unknown>>;
}

const maxReportsPerPhone = 200;

/** Stores everything that the app reports to outside services. The page "/others" shows it to the shopper. */
export async function handleOutsideServiceRequest(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const [service = '', ...rest] = path.split('/');
  const isKnown = request.method === 'POST' && Object.hasOwn(outsideServiceKeys, service);
  const isWelcome = isKnown && request.headers.authorization === `Bearer ${outsideServiceKeys[service as Service]}`;
  const answer = isWelcome ? storeReports(service as Service, rest.join('/'), JSON.parse(await text(request))) : {};
  response.writeHead(isWelcome ? 200 : isKnown ? 401 : 404, { 'content-type': 'application/json' });
  response.end(JSON.stringify(answer));
}

export function loadReportsAbout(deviceId: string): readonly ServiceReport[] {
  const rows = database.prepare('select document from heard where device = ? order by number desc').all(deviceId);
  return (rows as { document: string }[]).map(({ document }) => JSON.parse(document));
}

interface ServiceCalls {
  readonly device: string;
  readonly calls: readonly {
    readonly id: string;
    readonly time: string;
    readonly operation: string;
    readonly pushToken?: string;
  }[];
}

function storeReports(service: Service, path: string, content: unknown): object {
  const { device, calls } =
    service === 'monitoring' ? parseTelemetry(path, content as Telemetry) : (content as ServiceCalls);
  for (const { id, time, operation, ...details } of calls) {
    storeReport(device, id, { service, operation, details });
    if (operation === 'registerPushToken' && details.pushToken) storePushSubscription(device, details.pushToken);
  }
  // A fraud detection service would recognise phones by this ID.
  return service === 'risk' ? { installationId: `risk-${device}` } : {};
}

function storeReport(device: string, id: string, report: ServiceReport): void {
  database
    .prepare('insert or ignore into heard (id, device, document) values (?, ?, ?)')
    .run(id, device, JSON.stringify(report));
  database
    .prepare('delete from heard where device = ? and number <= (select max(number) from heard where device = ?) - ?')
    .run(device, device, maxReportsPerPhone);
}

interface Attribute {
  readonly key: string;
  readonly value: { readonly stringValue?: string; readonly intValue?: string };
}
interface TelemetryEntry {
  readonly spanId?: string;
  readonly name?: string;
  /** The kind of a span. 1 is a span within the app, not a request. */
  readonly kind?: number;
  readonly timeUnixNano?: string;
  readonly startTimeUnixNano?: string;
  readonly endTimeUnixNano?: string;
  readonly attributes: readonly Attribute[];
}
interface Telemetry {
  readonly resourceLogs?: readonly {
    resource: { attributes: Attribute[] };
    scopeLogs: { logRecords: TelemetryEntry[] }[];
  }[];
  readonly resourceSpans?: readonly {
    resource: { attributes: Attribute[] };
    scopeSpans: { spans: TelemetryEntry[] }[];
  }[];
}

/** Converts errors, requests and waiting times from the format of OpenTelemetry. */
function parseTelemetry(path: string, { resourceLogs = [], resourceSpans = [] }: Telemetry): ServiceCalls {
  const [first] = [...resourceLogs, ...resourceSpans];
  const entries = [
    ...resourceLogs.flatMap(({ scopeLogs }) => scopeLogs.flatMap(({ logRecords }) => logRecords)),
    ...resourceSpans.flatMap(({ scopeSpans }) => scopeSpans.flatMap(({ spans }) => spans)),
  ];
  const calls = entries.map(({ spanId, name, kind, timeUnixNano = '', attributes, ...span }) => ({
    id: spanId ?? `${timeUnixNano} ${JSON.stringify(attributes)}`,
    time: timeUnixNano,
    operation: path === 'v1/logs' ? 'error' : kind === 1 ? 'wait' : 'request',
    ...(kind === 1 && {
      name,
      seconds: Math.round((Number(span.endTimeUnixNano) - Number(span.startTimeUnixNano)) / 1e6) / 1000,
    }),
    ...attributesToObject(attributes),
  }));
  return { device: String(attributesToObject(first?.resource.attributes ?? [])['service.instance.id']), calls };
}

function attributesToObject(attributes: readonly Attribute[]): Record<string, unknown> {
  return Object.fromEntries(attributes.map(({ key, value }) => [key, value.stringValue ?? Number(value.intValue)]));
}
