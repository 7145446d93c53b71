import { appInfo } from '../../platform/appInfo';
import { readBuildSettings } from '../../platform/buildSettings';
import { currentLocalIsoDateTime } from '../../platform/currentLocalIsoDateTime';
import { getInstallationId } from '../../platform/settings';
import type { JsonMap } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { maskSecrets } from '../../records/maskSecrets';
import { isTrackingOnWithNeededConsent } from '../consent/permissions';
import type { OutsideDependencies } from './dependencies';
import { omitNullish } from './eventRules';
import type { Incident, Incidents } from './incidents';
import { Outbox } from './outbox';
import { postJsonAndReadText } from './outsideService';
import type { UserTraits } from './traits';

type ErrorIncident = Extract<Incident, { kind: 'error' }>;
/** An incident with a duration: a request, or the time that a shopper had to wait. */
type TimedIncident = Extract<Incident, { trace: string }>;

/**
 * How many measured waiting times are sent in one message. They are sent together because there are many of them and
 * none is urgent.
 */
const waitsPerMessage = 20;

/** Sends errors, requests and waiting times to a monitoring service, in the JSON format of OpenTelemetry. */
export class Monitoring {
  private readonly errors: Outbox<ErrorIncident>;
  private readonly requests: Outbox<TimedIncident>;
  private readonly waits: Outbox<TimedIncident>;
  private user: JsonMap = {};
  /**
   * The latest error of the monitoring itself. It isn't sent to the service, because sending it could cause the next
   * error.
   */
  private ownError: unknown;

  constructor(
    readonly dependencies: OutsideDependencies,
    readonly incidents: Incidents,
  ) {
    const { device } = dependencies;
    const { report, sendErrors, sendSpans } = this;
    this.errors = new Outbox({ device, report, send: sendErrors });
    this.requests = new Outbox({ device, report, send: sendSpans });
    this.waits = new Outbox({ device, report, send: sendSpans, batchSize: waitsPerMessage });
  }

  /** Starts the monitoring if the shopper allows it, or else stops it and drops all incidents. */
  async applyConsent(): Promise<void> {
    if (await this.isAllowed()) {
      this.incidents.setListener(this.queueIncident);
    } else {
      this.incidents.setListener(undefined);
      this.forgetUser();
    }
  }

  private readonly isAllowed = (): Promise<boolean> => isTrackingOnWithNeededConsent('performance', this.dependencies);

  private readonly queueIncident = (incident: Incident): void => {
    if (incident.kind === 'request') void this.requests.add(incident, this.isAllowed);
    else if (incident.kind === 'wait') void this.waits.add(incident, this.isAllowed);
    else if (incident.error !== this.ownError) void this.errors.add(incident, this.isAllowed);
  };

  /**
   * Adds the shopper's ids and location to all monitoring data that is sent from now on, if the shopper allows
   * monitoring.
   */
  async addUserToLaterReportsIfAllowed({
    userId,
    uniqueUserId,
    city,
    state,
    country,
    accountIds,
  }: UserTraits): Promise<void> {
    if (!(await this.isAllowed())) return;
    this.user = {
      'enduser.id': userId,
      unique_user_id: uniqueUserId,
      userId,
      city,
      state,
      country,
      last_active: currentLocalIsoDateTime(),
      user_coupon_id: accountIds[0],
    };
  }

  forgetUser(): void {
    this.user = {};
  }

  async sendAllowedAndDropOthersNow(): Promise<void> {
    await Promise.all([this.errors, this.requests, this.waits].map((outbox) => outbox.sendAllowedAndDropOthersNow()));
  }

  private readonly report = (error: unknown): void => {
    this.ownError = error;
    this.dependencies.report(error);
  };

  /** Returns what OpenTelemetry calls the "resource": the app, phone and shopper that the messages come from. */
  private describeAppAndUser(): object {
    return {
      attributes: attributes({
        'service.name': appInfo.name,
        'service.version': appInfo.version,
        'service.instance.id': getInstallationId(this.dependencies.device.store),
        'os.name': appInfo.os,
        ...this.user,
      }),
    };
  }

  private readonly sendErrors = (errors: readonly ErrorIncident[]): Promise<void> => {
    const scopeLogs = [{ scope, logRecords: errors.map(createLogRecord) }];
    return this.send('logs', { resourceLogs: [{ resource: this.describeAppAndUser(), scopeLogs }] });
  };

  /** Sends requests and waiting times. OpenTelemetry calls both "spans". */
  private readonly sendSpans = (incidents: readonly TimedIncident[]): Promise<void> => {
    const scopeSpans = [{ scope, spans: incidents.map(createSpan) }];
    return this.send('traces', { resourceSpans: [{ resource: this.describeAppAndUser(), scopeSpans }] });
  };

  private async send(path: string, content: object): Promise<void> {
    const { endpoint } = await this.dependencies.sections.readAfterDueRefresh('monitoring');
    const { monitoringToken: secret } = readBuildSettings();
    if (typeof endpoint !== 'string' || !endpoint || !secret) return;
    await postJsonAndReadText({
      address: `${endpoint}/v1/${path}`,
      secret,
      content,
      report: this.report,
    });
  }
}

const scope = { name: appInfo.packageName };

/** Numbers that OpenTelemetry has defined for its JSON format. */
const severityError = 17;
const spanKinds = { internal: 1, client: 3 };
const statusError = 2;

/** Converts an error to an OpenTelemetry log record. Secrets and the query strings of URLs are removed. */
function createLogRecord({ at, error }: ErrorIncident): object {
  const { name, message, stack } =
    error instanceof Error ? error : { name: 'Error', message: String(error), stack: '' };
  const safeMessage = removeQueries(maskSecrets(message));
  return {
    timeUnixNano: nanoseconds(at),
    severityNumber: severityError,
    severityText: 'ERROR',
    body: { stringValue: safeMessage },
    attributes: attributes({
      'exception.type': name,
      'exception.message': safeMessage,
      'exception.stacktrace': stack && removeQueries(maskSecrets(stack)),
      // The position of the error in a document.
      'document.path': error instanceof ReadError && error.path ? error.path : undefined,
    }),
  };
}

/** Removes the queries from all URLs in a text, because they can contain data about the shopper. */
function removeQueries(text: string): string {
  return text.replace(/(\w:\/\/[^\s?#"']+)[?#][^\s"']*/g, '$1');
}

/** Converts a request or a waiting time to a span of OpenTelemetry, which is a named period of time. */
function createSpan(incident: TimedIncident): object {
  const { at, endedAt, trace } = incident;
  const [, traceId, spanId] = trace.split('-');
  const times = { traceId, spanId, startTimeUnixNano: nanoseconds(at), endTimeUnixNano: nanoseconds(endedAt) };
  if (incident.kind === 'wait') {
    return { ...times, name: incident.name, kind: spanKinds.internal, attributes: attributes({ category: 'action' }) };
  }
  const { method, address, status } = incident;
  return {
    ...times,
    name: method,
    kind: spanKinds.client,
    attributes: attributes({
      'http.request.method': method,
      'url.full': address,
      'http.response.status_code': status,
    }),
    status: status >= 400 ? { code: statusError } : {},
  };
}

function nanoseconds(milliseconds: number): string {
  return `${milliseconds}000000`;
}

function attributes(values: JsonMap): object[] {
  return Object.entries(omitNullish(values)).map(([key, value]) => ({
    key,
    value: typeof value === 'number' ? { intValue: String(value) } : { stringValue: String(value) },
  }));
}
