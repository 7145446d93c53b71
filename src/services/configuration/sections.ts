import { appInfo } from '../../platform/appInfo';
import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { storedLocale } from '../../platform/settings';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import { type JsonMap, map, mapOf } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';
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
  /** How long after `askedAt` these sections are considered up to date. */
  readonly validForMs: number;
  /** If the sign-in section is missing: how long after `askedAt` to wait before requesting it again. */
  readonly signInValidForMs: number;
}

/**
 * How long to wait before asking the flag service again, after a failed request or a response without the sign-in
 * section.
 */
const retryDelayMs = 30_000;
/** Without this section nobody can sign in, so it is requested again sooner than the others after a failed request. */
const signInSection: SectionName = 'auth';
/** How long to wait after a failed request before the sign-in section is requested again. */
const signInRetryDelayMs = 1000;
/** The key of the secret that contains the last valid sections, and of the setting that contains their country. */
const storedSectionsKey = 'persistent:sections';

/**
 * The settings for sign-in, consent and outside services, in sections such as "auth". The backend chooses them by
 * country and app version, and sends all sections in one response. The last valid sections are stored, and used if the
 * backend doesn't respond at the next start. They are stored as secrets, because some contain keys.
 */
export class Sections {
  private latest: KnownSections | undefined;
  private request: Promise<void> | undefined;
  /** Resolves when `request` ends, or after a short timeout. */
  private requestOrTimeout: Promise<void> | undefined;
  private restoring: Promise<void> | undefined;
  private isStoring = false;

  constructor(private readonly dependencies: SectionDependencies) {}

  /**
   * Returns a section. It is empty if the backend has no such section or can't be reached. If an older version is
   * known, this waits only briefly for a newer one.
   */
  async readUpToDate(name: SectionName): Promise<JsonMap> {
    await this.refreshAndWaitForStoredSections();
    const isKnown = this.knownSectionsForCountry()?.sections[name] !== undefined;
    if (!isKnown && !this.wasRequestedRecently(name)) await this.requestSections();
    else if (!this.areUpToDate()) await this.requestOrTimeout;
    return this.knownSectionsForCountry()?.sections[name] ?? {};
  }

  /**
   * Whether the backend was asked recently, so that there is no need to ask again for a section that it hasn't sent.
   */
  private wasRequestedRecently(name: SectionName): boolean {
    if (name !== signInSection) return this.areUpToDate();
    const known = this.knownSectionsForCountry();
    return known !== undefined && isRecent(known.askedAt, known.signInValidForMs);
  }

  /**
   * Returns a section as it is known now, for callers that can't wait. If the section is outdated, a newer one is
   * requested in the background.
   */
  readNow(name: SectionName): JsonMap {
    if (!this.areUpToDate()) void this.requestSections();
    return this.knownSectionsForCountry()?.sections[name] ?? {};
  }

  /** Resolves when the stored sections have been read. */
  async refreshAndWaitForStoredSections(): Promise<void> {
    if (!this.areUpToDate()) void this.requestSections();
    await this.restoring;
  }

  /** Resolves when stored or new sections are available, or after a short timeout, because pages wait for this. */
  async loadSectionsWithinTimeLimit(): Promise<void> {
    const anySections = this.refreshAndWaitForStoredSections().then(() =>
      this.knownSectionsForCountry() ? undefined : this.requestSections(),
    );
    await withTimeout(anySections, timeLimits.firstSettings);
  }

  /**
   * Stores the current sections and all later ones for the next start. This is called after the first page has
   * appeared, because it takes time.
   */
  async storeNowAndAfterChanges(): Promise<void> {
    this.isStoring = true;
    const { country = '', sections, validForMs } = this.latest ?? {};
    if (validForMs !== Number.POSITIVE_INFINITY) return;
    const { secrets, store } = this.dependencies.device;
    await secrets.write({ [storedSectionsKey]: JSON.stringify(sections) });
    store.write(storedSectionsKey, country);
  }

  /** Requests all sections. Simultaneous calls share one request. Never rejects. */
  private requestSections(): Promise<void> {
    if (!this.request) {
      this.request = this.fetchSections().finally(() => {
        this.request = undefined;
      });
      this.requestOrTimeout = withTimeout(this.request, timeLimits.firstSettings);
    }
    return this.request;
  }

  private areUpToDate(): boolean {
    const known = this.knownSectionsForCountry();
    return known !== undefined && isRecent(known.askedAt, known.validForMs);
  }

  private knownSectionsForCountry(): KnownSections | undefined {
    return this.latest?.country === this.country ? this.latest : undefined;
  }

  private get country(): string | undefined {
    return storedLocale(this.dependencies.device.store).country;
  }

  private async fetchSections(): Promise<void> {
    const { settings, device, report } = this.dependencies;
    const { country } = this;
    this.restoring = this.loadStoredSections(country).catch(report);
    const received = await fetchFlags({ settings, device, flags: sectionNames, report })
      .then((encrypted) => this.decryptSections(encrypted))
      .catch(report);
    await this.restoring;
    // The shopper has changed the country in the meantime.
    if (country !== this.country) return this.fetchSections();

    this.latest = this.mergeWithKnownSections(received || undefined, country);
    if (received && this.isStoring) this.storeNowAndAfterChanges().catch(report);
  }

  /** Returns all sections after a request. `received` is undefined if the request has failed. */
  private mergeWithKnownSections(received: SectionMap | undefined, country: string | undefined): KnownSections {
    const known = this.latest?.country === country ? this.latest?.sections : undefined;
    return {
      country,
      // A section that is missing in the response stays as it was. An empty section replaces the old one, and turns its
      // service off.
      sections: { ...known, ...received },
      askedAt: Date.now(),
      validForMs: received ? Number.POSITIVE_INFINITY : retryDelayMs,
      signInValidForMs: received ? retryDelayMs : signInRetryDelayMs,
    };
  }

  private async decryptSections(encrypted: SectionMap): Promise<SectionMap> {
    const { sectionPassphrase } = this.dependencies.settings;
    const sections = Object.entries(encrypted).map(
      async ([name, section]) => [name, await decryptSection(section, sectionPassphrase)] as const,
    );
    return Object.fromEntries(await Promise.all(sections));
  }

  /** Reads the stored sections. They are used until the flag service has responded. */
  private async loadStoredSections(country: string | undefined): Promise<void> {
    const { secrets, store } = this.dependencies.device;
    if (this.latest || !country || store.read(storedSectionsKey) !== country) return;
    const { [storedSectionsKey]: text } = await secrets.read([storedSectionsKey]);
    // Earlier versions of the app stored the sections as the backend had sent them, with encrypted values.
    const sections = await this.decryptSections(text ? mapOf(map).read(parseJsonOrThrow(text)) : {});
    this.latest ??= { country, sections, askedAt: 0, validForMs: 0, signInValidForMs: 0 };
  }
}

/**
 * Returns a setting that can differ by operating system and app. Looks for "key_android_com.shop.app" first, then for
 * "key_android", then for "key".
 */
export function readSettingForApp(section: JsonMap, key: string): unknown {
  const { os, packageName } = appInfo;
  return section[`${key}_${os}_${packageName}`] ?? section[`${key}_${os}`] ?? section[key];
}
