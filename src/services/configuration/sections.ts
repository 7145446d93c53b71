import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import { type StoredLocale, storedLocale } from '../../platform/settings';
import type { JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { openSection } from './encryptedValues';
import { askFlags } from './flagService';

const sectionNames = [
  'analytics',
  'analytics_account_identifier',
  'auth',
  'certificate',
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

interface Parts {
  readonly settings: Pick<BuildSettings, 'flagService' | 'flagKey' | 'sectionPassphrase'>;
  readonly device: Device;
  readonly report: (error: unknown) => void;
}

interface Known {
  readonly locale: StoredLocale;
  readonly sections: Readonly<Record<string, JsonMap>>;
}

/**
 * The settings of sign-in, consent and outside services, which the backend decides for each country and version of the
 * app. All come with one request.
 */
export class Sections {
  readonly #parts: Parts;
  #known: Known | undefined;
  #asking: Promise<void> | undefined;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** An empty map when the backend has no such section, or none can be had. */
  async read(name: SectionName): Promise<JsonMap> {
    if (!this.#find(name)) await this.refresh();
    return this.#find(name) ?? {};
  }

  /** However many wait for the sections, they are asked for once. It never fails. */
  refresh(): Promise<void> {
    this.#asking ??= this.#ask().finally(() => {
      this.#asking = undefined;
    });
    return this.#asking;
  }

  #find(name: SectionName): JsonMap | undefined {
    const isForHere = equal(this.#known?.locale, storedLocale(this.#parts.device.store));
    return isForHere ? this.#known?.sections[name] : undefined;
  }

  async #ask(): Promise<void> {
    const { settings, device, report } = this.#parts;
    const locale = storedLocale(device.store);
    try {
      const answer = await askFlags({ settings, device, flags: sectionNames });
      const opened = Object.entries(answer).map(
        async ([name, section]) => [name, await openSection(section, settings.sectionPassphrase)] as const,
      );
      this.#known = { locale, sections: Object.fromEntries(await Promise.all(opened)) };
    } catch (error) {
      report(error);
    }
    // The shopper has moved on to another country meanwhile.
    if (!equal(locale, storedLocale(device.store))) await this.#ask();
  }
}
