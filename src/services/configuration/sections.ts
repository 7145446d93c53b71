import { appInfo } from '../../platform/appInfo';
import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { storedLocale } from '../../platform/settings';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import { type JsonMap, map, mapOf } from '../../records/codecs';
import { parseJson } from '../../records/values';
import { decryptSection } from './decryptSection';
import { fetchFlags } from './flagService';

export const sectionNames = [
  'analytics',
  'analytics_account_identifier',
  'auth',
  'config_url',
  'deep_link',
  'fraud_detection',
  'marketing_analytics',
  'monitoring',
  'notification',
  'privacy_config',
  'security',
] as const;
export type SectionName = (typeof sectionNames)[number];
type SectionMap = Readonly<Record<string, JsonMap>>;

interface SectionDependencies {
  readonly settings: Pick<BuildSettings, 'flagServiceUrl' | 'flagKey' | 'sectionPassphrase'>;
  readonly device: Device;
  readonly report: (error: unknown) => void;
}

interface KnownSections {
  readonly country: string | undefined;
  readonly sections: SectionMap;
  /** When the flag service was last asked, in milliseconds since 1970. */
  readonly askedAt: number;
  /** For so many milliseconds from then on these sections are good enough. */
  readonly validForMs: number;
  /** For so many nobody asks again for the vital section when it is not among them. */
  readonly completeForMs: number;
}

/** Before the flag service is asked again, what is known of the sections does for so many milliseconds. */
const retryDelayMs = 30_000;
/** Without this section nobody can sign in. Where it has never come, whoever tries may try again after so many. */
const signInSection: SectionName = 'auth';
const signInRetryDelayMs = 1000;
/** The name of the secret that holds the last good sections, and of the setting that tells their country. */
const storedSectionsKey = 'persistent:sections';

/**
 * The settings of sign-in, consent and outside services, which the backend decides for each country and version of the
 * app. All come with one request. The last good ones are kept for times without it, among the secrets: some are keys.
 */
export class Sections {
  private latest: KnownSections | undefined;
  private request: Promise<void> | undefined;
  /** Ends with that, or after a moment. */
  private requestOrTimeout: Promise<void> | undefined;
  private restoring: Promise<void> | undefined;
  private isStoring = false;

  constructor(private readonly parts: SectionDependencies) {}

  /**
   * An empty map when the backend has no such section, or none can be had. Whoever could go by the one that is known
   * waits a moment at most for a newer one.
   */
  async readFresh(name: SectionName): Promise<JsonMap> {
    await this.waitForStored();
    const here = this.knownForCountry();
    const isComplete = name === signInSection ? here && isRecent(here.askedAt, here.completeForMs) : this.isCurrent();
    const isKnown = here && (here.sections[name] || isComplete);
    if (!isKnown) await this.refresh();
    else if (!this.isCurrent()) await this.requestOrTimeout;
    return this.knownForCountry()?.sections[name] ?? {};
  }

  /** For those who can't wait: the section as it is known by now. A newer one is asked for meanwhile. */
  readNow(name: SectionName): JsonMap {
    if (!this.isCurrent()) void this.refresh();
    return this.knownForCountry()?.sections[name] ?? {};
  }

  /** Ends when there are those sections that the phone has kept. */
  async waitForStored(): Promise<void> {
    if (!this.isCurrent()) void this.refresh();
    await this.restoring;
  }

  /** Ends when there are sections to go by, kept or new. Pages wait a moment for them at most. */
  async waitForAny(): Promise<void> {
    const known = this.waitForStored().then(() => (this.knownForCountry() ? undefined : this.refresh()));
    await withTimeout(known, timeLimits.firstSettings);
  }

  /** The first page is there, and so is the time to keep the sections for the next start: these, and all that come. */
  async startStoring(): Promise<void> {
    this.isStoring = true;
    const { country = '', sections, validForMs } = this.latest ?? {};
    if (validForMs !== Number.POSITIVE_INFINITY) return;
    const { secrets, store } = this.parts.device;
    await secrets.write({ [storedSectionsKey]: JSON.stringify(sections) });
    store.write(storedSectionsKey, country);
  }

  /** However many wait for the sections, they are asked for once. It never fails. */
  private refresh(): Promise<void> {
    if (!this.request) {
      this.request = this.fetchSections().finally(() => {
        this.request = undefined;
      });
      this.requestOrTimeout = withTimeout(this.request, timeLimits.firstSettings);
    }
    return this.request;
  }

  private isCurrent(): boolean {
    const here = this.knownForCountry();
    return here !== undefined && isRecent(here.askedAt, here.validForMs);
  }

  private knownForCountry(): KnownSections | undefined {
    return this.latest?.country === this.country ? this.latest : undefined;
  }

  private get country(): string | undefined {
    return storedLocale(this.parts.device.store).country;
  }

  private async fetchSections(): Promise<void> {
    const { settings, device, report } = this.parts;
    const country = this.country;
    this.restoring = this.restoreStored(country).catch(report);
    const decided = await fetchFlags({ settings, device, flags: sectionNames, report }).catch(report);
    await this.restoring;
    // The shopper has moved on to another country meanwhile.
    if (country !== this.country) return this.fetchSections();

    const askedAt = Date.now();
    const before = this.knownForCountry();
    const opened = decided && (await this.decryptAll(decided).catch(report));
    if (opened) {
      this.latest = {
        country,
        // A section that hasn't come holds on. One that has come empty is switched off.
        sections: { ...before?.sections, ...opened },
        askedAt,
        validForMs: Number.POSITIVE_INFINITY,
        completeForMs: retryDelayMs,
      };
      if (this.isStoring) this.startStoring().catch(report);
    } else {
      const known = before ?? { sections: {} };
      this.latest = { ...known, country, askedAt, validForMs: retryDelayMs, completeForMs: signInRetryDelayMs };
    }
  }

  private async decryptAll(answer: SectionMap): Promise<SectionMap> {
    const { sectionPassphrase } = this.parts.settings;
    const opened = Object.entries(answer).map(
      async ([name, section]) => [name, await decryptSection(section, sectionPassphrase)] as const,
    );
    return Object.fromEntries(await Promise.all(opened));
  }

  /** At the start, until the flag service has answered. */
  private async restoreStored(country: string | undefined): Promise<void> {
    const { secrets, store } = this.parts.device;
    if (this.latest || !country || store.read(storedSectionsKey) !== country) return;
    const { [storedSectionsKey]: text } = await secrets.read([storedSectionsKey]);
    // Earlier versions of the app kept them as they had come.
    const sections = await this.decryptAll(text ? mapOf(map).read(parseJson(text)) : {});
    this.latest ??= { country, sections, askedAt: 0, validForMs: 0, completeForMs: 0 };
  }
}

/** Some settings differ by system and app: "key_android_com.shop.app" counts before "key_android", and that before "key". */
export function settingForApp(section: JsonMap, key: string): unknown {
  const { os, packageName } = appInfo;
  return section[`${key}_${os}_${packageName}`] ?? section[`${key}_${os}`] ?? section[key];
}
