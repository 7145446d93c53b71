import { readSpecialRoutes } from '../../network/specialRoutes';
import { boolean, type JsonMap } from '../../records/codecs';
import { record } from '../../records/record';
import type { OutsideDependencies } from './dependencies';
import { eventRules, isEventAllowedByRulesOrConsent, isTargetingAllowed, omitNullAndUndefined } from './eventRules';
import { anonymousIdIfAllowed } from './identifiers';
import { OutsideService } from './outsideService';
import { maskValuesIf, type UserTraits } from './traits';

const AnalyticsSettings = record('AnalyticsSettings', {
  ...eventRules,
  identifyAsTransactional: boolean(false),
  obfuscateIdentifyWhenDeny: boolean(false),
});

/** The product analytics service. It shows what shoppers do in the app, and where they give up. */
export class Analytics extends OutsideService {
  constructor(dependencies: OutsideDependencies) {
    super({ section: 'analytics', key: 'write_key' }, dependencies);
  }

  /** Reports an event. A forced event is reported even if the shop's settings turn events off. */
  async track(eventName: string, properties: JsonMap, ignoresAnalyticsTrackSetting: boolean): Promise<void> {
    const { dependencies } = this;
    const maySend = async () => {
      const { track, shouldTrackAllEvents, trackDenyList } = await this.readSettings();
      const rules = {
        track: track || ignoresAnalyticsTrackSetting,
        // Product analytics only receive forced events without consent, even if the settings allow this for all events.
        shouldTrackAllEvents: shouldTrackAllEvents && ignoresAnalyticsTrackSetting,
        trackDenyList,
      };
      return isEventAllowedByRulesOrConsent(eventName, rules, dependencies);
    };
    const details = {
      eventName,
      anonymousId: anonymousIdIfAllowed(dependencies),
      properties: omitNullAndUndefined(properties),
    };
    await this.queueCall('track', details, maySend);
  }

  async identifyAsFarAsAllowed(traits: UserTraits): Promise<void> {
    if (!(await this.isConfigured())) return;
    await this.sendTraitsMaskedUnlessAllowed(traits);
    // `action:identify` lets the backend link the analytics data of this phone to the shopper.
    const { analyticsIdentify: identifyPath } = readSpecialRoutes(this.dependencies.device.store);
    if (identifyPath && (await isTargetingAllowed(this.dependencies)))
      this.dependencies.runOnPage({ action: 'action:identify', type: 'get', parameters: {} });
  }

  async sendTraitsMaskedUnlessAllowed(traits: UserTraits): Promise<void> {
    const { dependencies } = this;
    const { identifyAsTransactional, obfuscateIdentifyWhenDeny } = await this.readSettings();
    const isAllowed = await isTargetingAllowed(dependencies);
    const mask = maskValuesIf(obfuscateIdentifyWhenDeny && !isAllowed);
    const { userId, uniqueUserId, email, phone, firstName, lastName, fullName, city, state, country } = traits;
    const sentTraits = omitNullAndUndefined({
      anonymousId: anonymousIdIfAllowed(dependencies) ?? '',
      email: mask(email),
      phone: mask(phone),
      unique_user_id: uniqueUserId,
      userId,
      city: mask(city),
      state: mask(state),
      country,
      firstName: mask(firstName),
      lastName: mask(lastName),
      fullName: mask(fullName),
      user_coupon_id: traits.accountIds[0],
    });
    // Traits that are unmasked because of the shopper's consent are only sent while this consent lasts. Without consent,
    // the settings decide.
    const maySend = async () => (isAllowed ? isTargetingAllowed(dependencies) : identifyAsTransactional);
    await this.queueCall('identify', { userId, traits: sentTraits }, maySend);
  }

  private async readSettings() {
    return AnalyticsSettings.read(await this.dependencies.sections.readUpToDate('analytics'));
  }
}
