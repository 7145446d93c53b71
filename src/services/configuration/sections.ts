import { appInfo } from '../../platform/appInfo';
import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { readLocaleIfStored } from '../../platform/settings';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import { type JsonMap, map, mapOf } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';
import { decryptPrefixedEntriesAndStripPrefix } from './decryptSection';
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
  /** The outcome of the latest request for these sections. "none" means that they come from the phone's storage. */
  readonly latestRequest: keyof typeof requestIntervals;
  /** When the flag service was last asked, in milliseconds since 1970. */
  readonly askedAt: number;
}

/**
 * How long to wait before the flag service is asked again, in milliseconds. The wait is shorter if the sign-in section
 * is missing, because nobody can sign in without it.
 */
const requestIntervals = {
  answered: { anySection: Number.POSITIVE_INFINITY, missingSignIn: 30_000 },
  failed: { anySection: 30_000, missingSignIn: 1000 },
  none: { anySection: 0, missingSignIn: 0 },
};
const signInSection: SectionName = 'auth';
/**
 * The key under which the last valid sections are stored as a secret. The country to which they belong is stored under
 * the same key, but as an ordinary setting.
 */
const storedSectionsKey = 'persistent:sections';

/**
 * The settings for sign-in, consent and third-party services, in sections such as "auth". The backend chooses them by
 * country and app version, and sends all sections in one response. The last valid sections are stored, and used if the
 * backend doesn't respond at the next start. They are stored as secrets, because some contain keys.
 */
export class SettingsSections {
  private latest: KnownSections | undefined;
  private request: Promise<void> | undefined;
  /** Resolves when `request` ends, or after a short timeout. */
  private requestOrTimeout: Promise<void> | undefined;
  /** Resolves when the stored sections have been read. They are used until the flag service has responded. */
  private readonly restored: Promise<void>;
  /**
   * Whether sections are stored each time that they arrive. False until the first page has appeared, because storing
   * would delay the page.
   */
  private storesNewSections = false;

  constructor(private readonly dependencies: SectionDependencies) {
    this.restored = this.restoreSectionsForStoredCountry().catch(dependencies.report);
  }

  /**
   * Returns a section. If it is outdated, waits briefly for a newer version. If it is unknown, waits until the backend
   * has responded. The section is empty if the backend doesn't send it or can't be reached.
   */
  async readAfterDueRefresh(name: SectionName): Promise<JsonMap> {
    await this.startDueRefreshAndWaitForRestore();
    const isMissing = this.latestForCountry?.sections[name] === undefined;
    if (isMissing && this.hasRequestIntervalPassed(name)) await this.startOrJoinRequest();
    else if (this.hasRequestIntervalPassed()) await this.requestOrTimeout;
    return this.latestForCountry?.sections[name] ?? {};
  }

  /**
   * Returns a section as it is known now, for callers that can't wait. If the section is outdated, a newer one is
   * requested in the background.
   */
  readNowAndRefreshIfOutdated(name: SectionName): JsonMap {
    if (this.hasRequestIntervalPassed()) void this.startOrJoinRequest();
    return this.latestForCountry?.sections[name] ?? {};
  }

  /** Resolves when the stored sections have been read. If they are outdated, also requests newer ones. */
  async startDueRefreshAndWaitForRestore(): Promise<void> {
    if (this.hasRequestIntervalPassed()) void this.startOrJoinRequest();
    await this.restored;
  }

  /**
   * Resolves as soon as any sections are available, stored or new. Pages wait for this promise, so it also resolves
   * after a short timeout.
   */
  async loadAnySectionsOrTimeOut(): Promise<void> {
    const anySections = this.startDueRefreshAndWaitForRestore().then(() =>
      this.latestForCountry ? undefined : this.startOrJoinRequest(),
    );
    await withTimeout(anySections, timeLimits.firstSettings);
  }

  /**
   * Stores the current sections and all later ones for the next start. Called after the first page has appeared,
   * because storing takes time.
   */
  async storeNowAndAfterChanges(): Promise<void> {
    this.storesNewSections = true;
    await this.storeLatest();
  }

  private async storeLatest(): Promise<void> {
    if (this.latest?.latestRequest !== 'answered') return;
    const { country = '', sections } = this.latest;
    const { secrets, store } = this.dependencies.device;
    await secrets.write({ [storedSectionsKey]: JSON.stringify(sections) });
    store.write(storedSectionsKey, country);
  }

  /** The latest sections. Undefined if they are for another country, because the shopper has changed the country. */
  private get latestForCountry(): KnownSections | undefined {
    return this.latest?.country === this.countryInStoredLocale ? this.latest : undefined;
  }

  private get countryInStoredLocale(): string | undefined {
    return readLocaleIfStored(this.dependencies.device.store).country;
  }

  /**
   * Whether the flag service may be asked again, because enough time has passed since the latest request. `missing` is
   * a section that is needed but unknown.
   */
  private hasRequestIntervalPassed(missing?: SectionName): boolean {
    const known = this.latestForCountry;
    if (!known) return true;
    const { anySection, missingSignIn } = requestIntervals[known.latestRequest];
    return !isRecent(known.askedAt, missing === signInSection ? missingSignIn : anySection);
  }

  /** Requests all sections. Simultaneous calls share one request. Never rejects. */
  private startOrJoinRequest(): Promise<void> {
    if (!this.request) {
      this.request = this.requestSections().finally(() => {
        this.request = undefined;
      });
      this.requestOrTimeout = withTimeout(this.request, timeLimits.firstSettings);
    }
    return this.request;
  }

  /**
   * Fetches the sections for the shopper's country. If the shopper changes the country during the request, fetches
   * those for the new country instead.
   */
  private async requestSections(): Promise<void> {
    const country = this.countryInStoredLocale;
    const received = await this.fetchSections();
    // Wait until the stored sections of the last visit have been read. Otherwise they would replace the new ones.
    await this.restored;
    const hasCountryChanged = country !== this.countryInStoredLocale;
    if (hasCountryChanged) return this.requestSections();
    this.addSectionsAndRememberOutcome(received);
    if (this.storesNewSections) this.storeLatest().catch(this.dependencies.report);
  }

  /**
   * Adds new sections to the known ones. `received` is undefined if the request has failed. The known sections then
   * stay, and the time of the failure is stored, so that the next request waits a little.
   */
  private addSectionsAndRememberOutcome(received: SectionMap | undefined): void {
    this.latest = {
      country: this.countryInStoredLocale,
      // An empty section replaces the old one, and turns its service off.
      sections: { ...this.latestForCountry?.sections, ...received },
      latestRequest: received ? 'answered' : 'failed',
      askedAt: Date.now(),
    };
  }

  /** Fetches all sections from the flag service. Returns undefined if the request fails. */
  private async fetchSections(): Promise<SectionMap | undefined> {
    const { settings, device, report } = this.dependencies;
    try {
      return await this.decryptEachSection(await fetchFlags({ settings, device, flags: sectionNames, report }));
    } catch (error) {
      report(error);
      return undefined;
    }
  }

  /** Reads the stored sections if they are for the current country. */
  private async restoreSectionsForStoredCountry(): Promise<void> {
    const { secrets, store } = this.dependencies.device;
    const country = this.countryInStoredLocale;
    if (!country || store.read(storedSectionsKey) !== country) return;
    const { [storedSectionsKey]: text } = await secrets.read([storedSectionsKey]);
    // Earlier versions of the app stored the sections as the backend had sent them, with encrypted values.
    const sections = await this.decryptEachSection(text ? mapOf(map).read(parseJsonOrThrow(text)) : {});
    this.latest = { country, sections, latestRequest: 'none', askedAt: 0 };
  }

  private async decryptEachSection(encrypted: SectionMap): Promise<SectionMap> {
    const { sectionPassphrase } = this.dependencies.settings;
    const sections = Object.entries(encrypted).map(
      async ([name, section]) =>
        [name, await decryptPrefixedEntriesAndStripPrefix(section, sectionPassphrase)] as const,
    );
    return Object.fromEntries(await Promise.all(sections));
  }
}

/**
 * Returns a setting that can differ by operating system and app. Looks for "key_android_com.shop.app" first, then for
 * "key_android", then for "key".
 */
export function readSettingForOsAndApp(section: JsonMap, key: string): unknown {
  const { os, packageName } = appInfo;
  return section[`${key}_${os}_${packageName}`] ?? section[`${key}_${os}`] ?? section[key];
}
