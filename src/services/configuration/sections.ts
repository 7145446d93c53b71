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
  /** What the latest request for these sections has led to. "none" means that they come from the phone's storage. */
  readonly latestRequest: keyof typeof requestIntervals;
  /** When the flag service was last asked, in milliseconds since 1970. */
  readonly askedAt: number;
}

/**
 * How many milliseconds after a request the flag service is asked again. Without the sign-in section nobody can sign
 * in, so it is requested again sooner if it is missing.
 */
const requestIntervals = {
  answered: { anySection: Number.POSITIVE_INFINITY, missingSignIn: 30_000 },
  failed: { anySection: 30_000, missingSignIn: 1000 },
  none: { anySection: 0, missingSignIn: 0 },
};
const signInSection: SectionName = 'auth';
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
  /** Resolves when the stored sections have been read. */
  private restoring: Promise<void> | undefined;
  private isStoring = false;

  constructor(private readonly dependencies: SectionDependencies) {}

  /**
   * Returns a section. It is empty if the backend has no such section or can't be reached. If an older version is
   * known, this waits only briefly for a newer one.
   */
  async readUpToDate(name: SectionName): Promise<JsonMap> {
    await this.refreshAndWaitForStoredSections();
    const isMissing = this.knownSections?.sections[name] === undefined;
    if (isMissing && this.mayRequest(name)) await this.startOrJoinRequest();
    else if (this.mayRequest()) await this.requestOrTimeout;
    return this.knownSections?.sections[name] ?? {};
  }

  /**
   * Returns a section as it is known now, for callers that can't wait. If the section is outdated, a newer one is
   * requested in the background.
   */
  readNowAndRefreshIfOutdated(name: SectionName): JsonMap {
    if (this.mayRequest()) void this.startOrJoinRequest();
    return this.knownSections?.sections[name] ?? {};
  }

  /** Resolves when the stored sections have been read. If they are outdated, newer ones are requested meanwhile. */
  async refreshAndWaitForStoredSections(): Promise<void> {
    if (this.mayRequest()) void this.startOrJoinRequest();
    await this.restoring;
  }

  /** Resolves when stored or new sections are available, or after a short timeout, because pages wait for this. */
  async loadSectionsWithinTimeLimit(): Promise<void> {
    const anySections = this.refreshAndWaitForStoredSections().then(() =>
      this.knownSections ? undefined : this.startOrJoinRequest(),
    );
    await withTimeout(anySections, timeLimits.firstSettings);
  }

  /**
   * Stores the current sections and all later ones for the next start. This is called after the first page has
   * appeared, because it takes time.
   */
  async storeNowAndAfterChanges(): Promise<void> {
    this.isStoring = true;
    if (this.latest?.latestRequest !== 'answered') return;
    const { country = '', sections } = this.latest;
    const { secrets, store } = this.dependencies.device;
    await secrets.write({ [storedSectionsKey]: JSON.stringify(sections) });
    store.write(storedSectionsKey, country);
  }

  /** The latest sections, unless the shopper has changed the country since. */
  private get knownSections(): KnownSections | undefined {
    return this.latest?.country === this.country ? this.latest : undefined;
  }

  private get country(): string | undefined {
    return storedLocale(this.dependencies.device.store).country;
  }

  /** Whether the latest request is so long ago that the flag service may be asked again, for example for `missing`. */
  private mayRequest(missing?: SectionName): boolean {
    const known = this.knownSections;
    if (!known) return true;
    const { anySection, missingSignIn } = requestIntervals[known.latestRequest];
    return !isRecent(known.askedAt, missing === signInSection ? missingSignIn : anySection);
  }

  /** Requests all sections. Simultaneous calls share one request. Never rejects. */
  private startOrJoinRequest(): Promise<void> {
    if (!this.request) {
      this.request = this.restoreAndRequestSections().finally(() => {
        this.request = undefined;
      });
      this.requestOrTimeout = withTimeout(this.request, timeLimits.firstSettings);
    }
    return this.request;
  }

  /** Reads the stored sections, which are used until the flag service has responded, and requests new ones. */
  private async restoreAndRequestSections(): Promise<void> {
    const { report } = this.dependencies;
    const { country } = this;
    this.restoring = this.restoreSections(country).catch(report);
    const received = await this.fetchSections();
    await this.restoring;
    // If the shopper has changed the country in the meantime, these sections are the wrong ones.
    if (country !== this.country) return this.restoreAndRequestSections();

    this.latest = {
      country,
      // A section that is missing in the response stays as it was. An empty section replaces the old one, and turns its
      // service off.
      sections: { ...this.knownSections?.sections, ...received },
      latestRequest: received ? 'answered' : 'failed',
      askedAt: Date.now(),
    };
    if (received && this.isStoring) this.storeNowAndAfterChanges().catch(report);
  }

  /** Fetches all sections from the flag service. Returns undefined if this fails. */
  private async fetchSections(): Promise<SectionMap | undefined> {
    const { settings, device, report } = this.dependencies;
    try {
      return await this.decryptSections(await fetchFlags({ settings, device, flags: sectionNames, report }));
    } catch (error) {
      report(error);
      return undefined;
    }
  }

  /** Reads the stored sections if they are for this country and no others are known yet. */
  private async restoreSections(country: string | undefined): Promise<void> {
    const { secrets, store } = this.dependencies.device;
    if (this.latest || !country || store.read(storedSectionsKey) !== country) return;
    const { [storedSectionsKey]: text } = await secrets.read([storedSectionsKey]);
    // Earlier versions of the app stored the sections as the backend had sent them, with encrypted values.
    const sections = await this.decryptSections(text ? mapOf(map).read(parseJsonOrThrow(text)) : {});
    // The flag service may have responded in the meantime.
    this.latest ??= { country, sections, latestRequest: 'none', askedAt: 0 };
  }

  private async decryptSections(encrypted: SectionMap): Promise<SectionMap> {
    const { sectionPassphrase } = this.dependencies.settings;
    const sections = Object.entries(encrypted).map(
      async ([name, section]) => [name, await decryptSection(section, sectionPassphrase)] as const,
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
