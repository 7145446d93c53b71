import { randomUuid } from '../../platform/randomUuid';
import { getInstallationId, readLocaleIfStored } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import { boolean, isMap, type JsonMap } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';
import { readSettingForOsAndApp, type SectionName } from '../configuration/sections';
import type { OutsideDependencies } from './dependencies';
import { isTargetingOnWithNeededConsent } from './eventRules';
import { Outbox } from './outbox';
import { maskPersonalTraits, type UserTraits } from './traits';

const IdentifySettings = record('IdentifySettings', {
  /** Whether the service may receive the shopper's data without consent. */
  identifyAsTransactional: boolean(false),
  /** Whether the shopper's personal data is masked if there is no consent. */
  obfuscateIdentifyWhenDeny: boolean(false),
});

interface Names {
  readonly section: SectionName;
  /** The name of the setting that contains the shop's key for this service. */
  readonly key: string;
}

/**
 * A third-party service, such as analytics. All these services receive messages in the same format, which the manual
 * describes. A message is only sent if the shopper's consent or the shop's settings allow it.
 */
export class OutsideService {
  private readonly outbox: Outbox<JsonMap>;

  constructor(
    private readonly names: Names,
    protected readonly dependencies: OutsideDependencies,
  ) {
    this.outbox = new Outbox({
      ...dependencies,
      send: async (calls) => void (await this.post(calls)),
    });
  }

  sendAllowedAndDropOthersNow(): Promise<void> {
    return this.outbox.sendAllowedAndDropOthersNow();
  }

  /**
   * Whether the service may know who the shopper is: the shopper allows it, or the shop's settings say that no consent
   * is needed.
   */
  async mayIdentifyBySettingsOrConsent(): Promise<boolean> {
    const { identifyAsTransactional } = await this.loadIdentifySettings();
    return identifyAsTransactional || isTargetingOnWithNeededConsent(this.dependencies);
  }

  /**
   * Queues a call with the shopper's data, such as their name and email. With the shopper's consent, all data is sent.
   * Without it, the shop's settings decide whether the call is sent at all, and whether personal data is masked.
   */
  protected async queueCallWithTraits(
    operation: string,
    traits: UserTraits,
    createDetails: (sentTraits: UserTraits) => Details,
  ): Promise<void> {
    const { obfuscateIdentifyWhenDeny: masksWithoutConsent } = await this.loadIdentifySettings();
    const hasConsent = await isTargetingOnWithNeededConsent(this.dependencies);
    const sentTraits = masksWithoutConsent && !hasConsent ? maskPersonalTraits(traits) : traits;
    // The call may wait until the phone is online. With consent, its data isn't masked, so the call must not be sent if
    // the shopper withdraws the consent in the meantime.
    const maySend = hasConsent
      ? () => isTargetingOnWithNeededConsent(this.dependencies)
      : () => this.mayIdentifyBySettingsOrConsent();
    await this.queueCall(operation, createDetails(sentTraits), maySend);
  }

  private async loadIdentifySettings(): Promise<RecordOf<typeof IdentifySettings>> {
    return IdentifySettings.read(await this.dependencies.sections.readAfterDueRefresh(this.names.section));
  }

  /** Queues a call to the service. The call is sent together with others, if it is still allowed at that time. */
  protected queueCall(operation: string, details: Details, maySend: () => Promise<boolean>): Promise<void> {
    // Each country has its own services. If the shopper changes the country, calls that are still queued must not go to
    // the new country's services.
    const { store } = this.dependencies.device;
    const { country } = readLocaleIfStored(store);
    const isSameCountry = () => readLocaleIfStored(store).country === country;
    return this.outbox.add(createMessage(operation, details), async () => isSameCountry() && (await maySend()));
  }

  /**
   * Sends a call immediately and returns the response. Returns an empty map if the service isn't configured, or if it
   * refuses the call.
   */
  protected async requestOrEmptyMap(operation: string, details: Details = {}): Promise<JsonMap> {
    const response = await this.post([createMessage(operation, details)], timeLimits.question);
    const content = response ? parseJsonOrThrow(response) : undefined;
    return isMap(content) ? content : {};
  }

  protected async isConfigured(): Promise<boolean> {
    return (await this.loadEndpoint()) !== undefined;
  }

  private async post(calls: readonly JsonMap[], timeoutMs?: number): Promise<string | undefined> {
    const { device, report } = this.dependencies;
    const endpoint = await this.loadEndpoint();
    const content = { device: getInstallationId(device.store), calls };
    return endpoint && postJsonAndReadText({ ...endpoint, content, timeoutMs, report });
  }

  private async loadEndpoint(): Promise<Endpoint | undefined> {
    const section = await this.dependencies.sections.readAfterDueRefresh(this.names.section);
    const [address, secret] = [section.endpoint, readSettingForOsAndApp(section, this.names.key)];
    return isText(address) && isText(secret) ? { address, secret } : undefined;
  }
}

/** Creates a message. Its id lets the service recognise a message that it has received before. */
function createMessage(operation: string, details: Details): JsonMap {
  return { id: randomUuid(), time: new Date().toISOString(), operation, ...structuredClone(details) };
}

/** The properties of a message, without those that `createMessage` adds. */
type Details = JsonMap & { readonly [own in 'id' | 'time' | 'operation']?: never };

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

/**
 * The maximum size of a message that is sent even if the app closes. Browsers allow 64 KiB for all such messages
 * together.
 */
const maxKeepaliveBytes = 10_000;

interface Endpoint {
  readonly address: string;
  readonly secret: string;
}
interface PostRequest extends Endpoint {
  readonly content: object;
  readonly timeoutMs?: number | undefined;
  readonly report: (error: unknown) => void;
}

/**
 * Sends JSON to a URL and returns the text of the response. If the service refuses the message, reports this and
 * returns undefined. Throws if the URL doesn't begin with https. Also throws if the service is unavailable, so that the
 * caller can try again later.
 */
export async function postJsonAndReadText({
  address,
  secret,
  content,
  timeoutMs = timeLimits.message,
  report,
}: PostRequest): Promise<string | undefined> {
  const { href, protocol, origin, pathname } = new URL(address, location.origin);
  const urlWithoutQuery = origin + pathname;
  if (protocol !== 'https:' && origin !== location.origin)
    throw new Error(`The "endpoint" of ${urlWithoutQuery} must begin with https://.`);
  const body = JSON.stringify(content);
  const response = await fetch(href, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${secret}` },
    body,
    credentials: 'omit',
    cache: 'no-store',
    keepalive: new Blob([body]).size < maxKeepaliveBytes,
    signal: AbortSignal.timeout(timeoutMs),
  }).catch((cause) => {
    throw new Error(`${urlWithoutQuery} did not respond.`, { cause });
  });
  if (response.ok) return response.text();
  const error = new Error(`${urlWithoutQuery} responded with the status ${response.status}.`);
  if (canRetry(response)) throw error;
  report(error);
  return undefined;
}

/** Whether a later attempt may succeed. The status 429 means "too many requests". */
function canRetry({ status }: Response): boolean {
  return status >= 500 || status === 429;
}
