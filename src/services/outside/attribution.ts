import { readLocaleIfStored, type StoredLocale } from '../../platform/settings';
import { isMap, type JsonMap, listOf, map } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { createCampaignPageLink } from '../links/campaign';
import { startsWithListedCampaignLink } from '../links/deepLinkSettings';
import type { OutsideDependencies } from './dependencies';
import { attributesEvent } from './engagement';
import { eventRules, isEventAllowedByRulesOrConsent, isTargetingOnWithNeededConsent } from './eventRules';
import { OutsideService } from './outsideService';
import { addConvertedValuesToTargetProperty, RemappingRule } from './remapping';
import type { UserTraits } from './traits';

const MarketingSettings = record('MarketingSettings', {
  ...eventRules,
  /** For each event, the rules that change its properties. */
  eventRemapping: map({}),
});

/** The attribution service, which knows from which campaign shoppers come and what they do afterwards. */
export class Attribution extends OutsideService {
  private hasBegun = false;

  constructor(dependencies: OutsideDependencies) {
    super({ section: 'marketing_analytics', key: 'devKey' }, dependencies);
  }

  /** Starts the service. Its response can name the campaign that has led to the installation, and a page to open. */
  async startIfAllowedAndOpenCampaignPage(): Promise<void> {
    const { dependencies } = this;
    if (this.hasBegun || !(await isTargetingOnWithNeededConsent(dependencies))) return;
    this.hasBegun = true;
    const response = await this.requestOrEmptyMap('initSdk');
    const { media_source: mediaSource } = mapAt(mapAt(response, 'onInstallConversionData'), 'payload');
    if (typeof mediaSource === 'string') dependencies.navigation.mediaSource = mediaSource;
    this.openCampaignPageIfListed(mapAt(response, 'onDeepLinking'));
  }

  /** Opens the page of the campaign that has led to the installation, if the service has found one. */
  private openCampaignPageIfListed(result: JsonMap): void {
    const { dependencies } = this;
    const deepLink = mapAt(result, 'deepLink');
    if (result.status !== 'FOUND' || !startsWithListedCampaignLink(String(deepLink.link), dependencies)) return;
    const page = createCampaignPageLink(deepLink);
    if (page) dependencies.openPage(page);
  }

  /** Reports an event. The shop's settings can give the event's properties other names for the attribution service. */
  async queueEventIfAllowed(eventName: string, properties: JsonMap): Promise<void> {
    const maySend = async () => isEventAllowedByRulesOrConsent(eventName, await this.loadSettings(), this.dependencies);
    // Without permission, there is nothing to prepare. The permission is checked again when the event is sent.
    if (!(await maySend())) return;
    if (eventName === attributesEvent) {
      await this.queueCall('setAdditionalData', { customData: properties }, maySend);
    } else {
      const { country } = readLocaleIfStored(this.dependencies.device.store);
      const eventValues = remapProperties({ country, ...properties }, await this.readRemappingRules(eventName));
      await this.queueCall('logEvent', { eventName, eventValues }, maySend);
    }
  }

  private async readRemappingRules(eventName: string): Promise<readonly RemappingRule[]> {
    const { eventRemapping } = await this.loadSettings();
    const rules = Object.hasOwn(eventRemapping, eventName) ? eventRemapping[eventName] : undefined;
    return listOf(RemappingRule).read(rules ?? []);
  }

  async queueAllowedUserIdAndTraits(traits: UserTraits): Promise<void> {
    const { userId } = traits;
    await this.queueCall('setCustomerUserId', { userId }, () => this.mayIdentifyBySettingsOrConsent());
    await this.queueTraitsAsConsentAndSettingsAllow(traits);
  }

  /**
   * Sends the phone's push token. When push messages no longer reach the phone, the service knows that the app was
   * removed.
   */
  async queuePushTokenIfIdentifyingAllowed(token: string): Promise<void> {
    await this.queueCall('updateServerUninstallToken', { token }, () => this.mayIdentifyBySettingsOrConsent());
  }

  /** Sends the shopper's data. Without consent, the shop's settings decide whether it is masked or not sent at all. */
  async queueTraitsAsConsentAndSettingsAllow(traits: UserTraits): Promise<void> {
    const locale = readLocaleIfStored(this.dependencies.device.store);
    await this.queueCallWithTraits('setAdditionalData', traits, (sentTraits) => ({
      customData: createCustomData(sentTraits, locale),
    }));
  }

  private async loadSettings(): Promise<RecordOf<typeof MarketingSettings>> {
    return MarketingSettings.read(await this.dependencies.sections.readAfterDueRefresh('marketing_analytics'));
  }
}

/** Returns the properties of an event, plus the renamed copies that this service's rules add. */
function remapProperties(properties: JsonMap, rules: readonly RemappingRule[]): JsonMap {
  // The rules change nested values. Other services receive the same properties, so the rules get a copy.
  const values: Record<string, unknown> = structuredClone(properties);
  for (const rule of rules) addConvertedValuesToTargetProperty(values, rule);
  // The service only accepts text in these properties.
  for (const { rootLevelAttribute = '' } of rules) {
    const value = values[rootLevelAttribute];
    if (value !== undefined && typeof value !== 'string') values[rootLevelAttribute] = JSON.stringify(value);
  }
  return values;
}

/** Converts traits to the format of the attribution service, which expects an empty text for each missing trait. */
function createCustomData(traits: UserTraits, { country = '', language = '' }: Partial<StoredLocale>): JsonMap {
  const { email = '', phone = '', firstName = '', lastName = '', fullName = '', city = '', state = '' } = traits;
  const [user_coupon_id] = traits.accountIds;
  const names = { firstName, lastName, fullName };
  return { email, phone, country, language, ...names, city, state, ...(user_coupon_id && { user_coupon_id }) };
}

/** Returns the map under a key, or an empty map if there is none. */
function mapAt(values: JsonMap, key: string): JsonMap {
  const value = values[key];
  return isMap(value) ? value : {};
}
