import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { database } from './database';
import { storePushSubscription } from './push';
import { sendJson } from './sendJson';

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
export interface ReportToService {
  readonly service: Service;
  readonly operation: string;
  readonly details: Readonly<Record<string, unknown>>;
}

const maxReportsPerPhone = 200;

/**
 * POST /api/others/SERVICE: stores what the app reports to an outside service. The page "/others" shows the stored
 * reports to the shopper. If a report contains a push subscription, stores the subscription for the push service, too.
 */
export async function storeServiceCallsAndPushSubscriptions(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const [service = ''] = path.split('/');
  if (request.method !== 'POST' || !isService(service)) return sendJson(response, 404);
  if (request.headers.authorization !== `Bearer ${outsideServiceKeys[service]}`) return sendJson(response, 401);
  const content = JSON.parse(await text(request));
  const { device, calls }: ServiceCalls = service === 'monitoring' ? parseTelemetry(content) : content;
  for (const call of calls) {
    storeReport(device, service, call);
    if (call.operation === 'registerPushToken' && call.pushToken) storePushSubscription(device, call.pushToken);
  }
  deleteOldReports(device);
  // The fraud detection service gives each phone an ID, which the app stores. All other responses are empty.
  sendJson(response, 200, service === 'risk' ? { installationId: `risk-${device}` } : {});
}

function isService(name: string): name is Service {
  return Object.hasOwn(outsideServiceKeys, name);
}

export function loadReportsSentToOutsideServices(phoneId: string): readonly ReportToService[] {
  const rows = database.prepare('select document from heard where device = ? order by number desc').all(phoneId);
  return (rows as { document: string }[]).map(({ document }) => JSON.parse(document));
}

interface ServiceCall {
  readonly id: string;
  readonly time?: string;
  readonly operation: string;
  readonly pushToken?: string;
  readonly [detail: string]: unknown;
}

interface ServiceCalls {
  readonly device: string;
  readonly calls: readonly ServiceCall[];
}

/** Stores a report. If the report has arrived before, the database ignores it. */
function storeReport(device: string, service: Service, { id, time, operation, ...details }: ServiceCall): void {
  const report: ReportToService = { service, operation, details };
  database
    .prepare('insert or ignore into heard (id, device, document) values (?, ?, ?)')
    .run(id, device, JSON.stringify(report));
}

/** Deletes all reports of a phone except the latest ones. */
function deleteOldReports(device: string): void {
  database
    .prepare('delete from heard where device = ? and number <= (select max(number) from heard where device = ?) - ?')
    .run(device, device, maxReportsPerPhone);
}

interface Attribute {
  readonly key: string;
  readonly value: { readonly stringValue?: string; readonly intValue?: string };
}

/** An error that the app has reported. OpenTelemetry calls it a log record. */
interface LogRecord {
  readonly timeUnixNano: string;
  readonly attributes: readonly Attribute[];
}

/** A traced period: a request, or a time in which the shopper had to wait. */
interface Span {
  readonly spanId: string;
  readonly name: string;
  readonly kind: number;
  readonly startTimeUnixNano: string;
  readonly endTimeUnixNano: string;
  readonly attributes: readonly Attribute[];
}
interface Telemetry {
  readonly resourceLogs?: readonly {
    resource: { attributes: Attribute[] };
    scopeLogs: { logRecords: LogRecord[] }[];
  }[];
  readonly resourceSpans?: readonly { resource: { attributes: Attribute[] }; scopeSpans: { spans: Span[] }[] }[];
}

/** Converts errors, requests and waiting times from the format of OpenTelemetry. */
function parseTelemetry({ resourceLogs = [], resourceSpans = [] }: Telemetry): ServiceCalls {
  const [first] = [...resourceLogs, ...resourceSpans];
  const resource = attributesToObject(first?.resource.attributes ?? []);
  const logs = resourceLogs.flatMap(({ scopeLogs }) => scopeLogs.flatMap(({ logRecords }) => logRecords));
  const spans = resourceSpans.flatMap(({ scopeSpans }) => scopeSpans.flatMap(({ spans }) => spans));
  return { device: String(resource['service.instance.id']), calls: [...logs.map(parseError), ...spans.map(parseSpan)] };
}

function parseError({ timeUnixNano, attributes }: LogRecord): ServiceCall {
  // Log records have no ID, so their time and content serve as one, to detect records that arrive twice.
  const id = `${timeUnixNano} ${JSON.stringify(attributes)}`;
  return { id, operation: 'error', ...attributesToObject(attributes) };
}

/** The kind of spans that measure how long the shopper had to wait for the app. All other spans are requests. */
const internalSpanKind = 1;

function parseSpan({ spanId: id, name, kind, startTimeUnixNano, endTimeUnixNano, attributes }: Span): ServiceCall {
  const details = attributesToObject(attributes);
  if (kind !== internalSpanKind) return { id, operation: 'request', ...details };
  const milliseconds = Math.round((Number(endTimeUnixNano) - Number(startTimeUnixNano)) / 1e6);
  return { id, operation: 'wait', name, seconds: milliseconds / 1000, ...details };
}

function attributesToObject(attributes: readonly Attribute[]): Record<string, unknown> {
  return Object.fromEntries(attributes.map(({ key, value }) => [key, value.stringValue ?? Number(value.intValue)]));
}
