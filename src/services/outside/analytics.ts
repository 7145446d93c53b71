import { readSpecialRoutes } from '../../network/specialRoutes';
import type { JsonMap } from '../../records/codecs';
import { record } from '../../records/record';
import type { OutsideDependencies } from './dependencies';
import {
  eventRules,
  isAllowedWithoutConsent,
  isTargetingAllowedByConsentOrCountry,
  omitNullAndUndefined,
} from './eventRules';
import { readOrCreateAnonymousIdIfConsentOrSettingsAllow } from './identifiers';
import { OutsideService } from './outsideService';
import type { UserTraits } from './traits';

const AnalyticsSettings = record('AnalyticsSettings', eventRules);

/** The product analytics service. It shows what shoppers do in the app, and where they give up. */
export class Analytics extends OutsideService {
  constructor(dependencies: OutsideDependencies) {
    super({ section: 'analytics', key: 'write_key' }, dependencies);
  }

  /**
   * Reports an event if the shopper has consented and the shop's settings don't turn events off. With
   * `ignoresTrackSetting`, events are reported even if they are turned off, and without consent if the settings allow
   * the event without consent.
   */
  async track(eventName: string, properties: JsonMap, ignoresTrackSetting: boolean): Promise<void> {
    const details = {
      eventName,
      anonymousId: readOrCreateAnonymousIdIfConsentOrSettingsAllow(this.dependencies),
      properties: omitNullAndUndefined(properties),
    };
    await this.queueCall('track', details, () => this.mayTrack(eventName, ignoresTrackSetting));
  }

  private async mayTrack(eventName: string, ignoresTrackSetting: boolean): Promise<boolean> {
    const settings = await this.readSettings();
    if (ignoresTrackSetting && isAllowedWithoutConsent(eventName, settings)) return true;
    return (ignoresTrackSetting || settings.track) && isTargetingAllowedByConsentOrCountry(this.dependencies);
  }

  /** Sends the shopper's data, and lets the backend link it to the shopper's account if the shopper allows that. */
  async sendTraitsAsAllowedAndLinkAccountWithConsent(traits: UserTraits): Promise<void> {
    if (!(await this.isConfigured())) return;
    await this.sendTraitsAsConsentOrSettingsAllow(traits);
    // `action:identify` lets the backend link the analytics data of this phone to the shopper.
    const { analyticsIdentify: identifyPath } = readSpecialRoutes(this.dependencies.device.store);
    if (identifyPath && (await isTargetingAllowedByConsentOrCountry(this.dependencies)))
      this.dependencies.runOnPage({ action: 'action:identify', type: 'get', parameters: {} });
  }

  /** Sends the shopper's data. Without consent, the shop's settings decide whether it is masked or not sent at all. */
  async sendTraitsAsConsentOrSettingsAllow(traits: UserTraits): Promise<void> {
    await this.queueCallWithTraits('identify', traits, (sentTraits) => ({
      userId: traits.userId,
      traits: createAnalyticsTraits(sentTraits, readOrCreateAnonymousIdIfConsentOrSettingsAllow(this.dependencies)),
    }));
  }

  private async readSettings() {
    return AnalyticsSettings.read(await this.dependencies.sections.readAfterDueRefresh('analytics'));
  }
}

/** Converts traits to the format of the service. */
function createAnalyticsTraits(traits: UserTraits, anonymousId = ''): JsonMap {
  const { userId, uniqueUserId, email, phone, firstName, lastName, fullName, city, state, country } = traits;
  const names = { firstName, lastName, fullName };
  const ids = { anonymousId, userId, unique_user_id: uniqueUserId, user_coupon_id: traits.accountIds[0] };
  return omitNullAndUndefined({ ...ids, ...names, email, phone, city, state, country });
}
