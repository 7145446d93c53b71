import { randomId } from '../../platform/randomId';
import { installationId, storedLocale } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import { isMap, type JsonMap } from '../../records/codecs';
import { parseJson } from '../../records/values';
import { type SectionName, settingForApp } from '../configuration/sections';
import type { OutsideDependencies } from './dependencies';
import { isTargetingAllowed } from './eventRules';
import { Outbox } from './outbox';

interface Names {
  readonly section: SectionName;
  /** The setting of its section by which the service knows the shop. */
  readonly key: string;
}

/** A service that does not belong to the shop. The manual has the form in which all of them hear of things. */
export class OutsideService {
  private readonly outbox: Outbox<JsonMap>;

  constructor(
    private readonly names: Names,
    protected readonly parts: OutsideDependencies,
  ) {
    this.outbox = new Outbox({ ...parts, send: async (calls) => void (await this.send(calls)) });
  }

  flush(): Promise<void> {
    return this.outbox.flush();
  }

  /** Whether it may know who the shopper is: they allow it, or the shop has decided that it needs no consent. */
  async mayIdentify(): Promise<boolean> {
    const { identifyAsTransactional } = await this.parts.sections.readFresh(this.names.section);
    return identifyAsTransactional === true || isTargetingAllowed(this.parts);
  }

  /** Asks for something, or notes that it has happened. It goes out with the next ones, if it still may by then. */
  protected queueCall(operation: string, details: Details, mayLeave: () => Promise<boolean>): Promise<void> {
    // Each country has its own services, and none hears what has happened in another.
    const { store } = this.parts.device;
    const { country } = storedLocale(store);
    const isHere = () => storedLocale(store).country === country;
    return this.outbox.add(createMessage(operation, details), async () => isHere() && (await mayLeave()));
  }

  /** Asks at once, for the answer. It is empty when the configuration leaves the service out. */
  protected async requestNow(operation: string, details: Details = {}): Promise<JsonMap> {
    const answer = await this.send([createMessage(operation, details)], timeLimits.question);
    const content = answer ? parseJson(answer) : undefined;
    return isMap(content) ? content : {};
  }

  /** Whether the configuration has the service at all. */
  protected async isConfigured(): Promise<boolean> {
    return (await this.findEndpoint()) !== undefined;
  }

  private async send(calls: readonly JsonMap[], limit?: number): Promise<string | undefined> {
    const { device, report } = this.parts;
    const place = await this.findEndpoint();
    return place && postJson({ ...place, content: { device: installationId(device.store), calls }, limit, report });
  }

  private async findEndpoint(): Promise<Endpoint | undefined> {
    const section = await this.parts.sections.readFresh(this.names.section);
    const [address, secret] = [section.endpoint, settingForApp(section, this.names.key)];
    return isText(address) && isText(secret) ? { address, secret } : undefined;
  }
}

/** Whoever gets the same a second time knows it by its id. */
function createMessage(operation: string, details: Details): JsonMap {
  return { id: randomId(), time: new Date().toISOString(), operation, ...structuredClone(details) };
}

/** What the message says of itself is not for them to say. */
type Details = JsonMap & { readonly [own in 'id' | 'time' | 'operation']?: never };

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

/** How long a message may be that outlives the app, in bytes. The browser lets all of them together have 64 KB. */
const maxKeepaliveBytes = 10_000;

interface Endpoint {
  readonly address: string;
  readonly secret: string;
}
interface PostRequest extends Endpoint {
  readonly content: object;
  readonly limit?: number | undefined;
  readonly report: (error: unknown) => void;
}

/** It fails when another try may help. */
export async function postJson({
  address,
  secret,
  content,
  limit = timeLimits.message,
  report,
}: PostRequest): Promise<string> {
  const { href, protocol, origin, pathname } = new URL(address, location.origin);
  const name = origin + pathname;
  if (protocol !== 'https:' && origin !== location.origin)
    throw new Error(`The "endpoint" of ${name} must begin with https://.`);
  const body = JSON.stringify(content);
  const answer = await fetch(href, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${secret}` },
    body,
    credentials: 'omit',
    cache: 'no-store',
    keepalive: new Blob([body]).size < maxKeepaliveBytes,
    signal: AbortSignal.timeout(limit),
  }).catch((cause) => {
    throw new Error(`${name} did not respond.`, { cause });
  });
  if (answer.ok) return answer.text();
  const problem = new Error(`${name} responded with the status ${answer.status}.`);
  // "Too many requests" means later, too.
  if (answer.status >= 500 || answer.status === 429) throw problem;
  report(problem);
  return '';
}
