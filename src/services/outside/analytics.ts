import { readSpecialRoutes } from '../../network/specialRoutes';
import { boolean, type JsonMap } from '../../records/codecs';
import { record } from '../../records/record';
import { eventRules, isTargeting, mayHear, withoutNothing } from './eventRules';
import { anonymousId } from './identifiers';
import type { OutsideParts } from './parts';
import { OutsideService } from './service';
import { maskedIf, type UserTraits } from './traits';

const AnalyticsSettings = record('AnalyticsSettings', {
  ...eventRules,
  identifyAsTransactional: boolean(false),
  obfuscateIdentifyWhenDeny: boolean(false),
});

/** The product analytics: what shoppers do in the app, and where they give up. */
export class Analytics extends OutsideService {
  constructor(parts: OutsideParts) {
    super({ section: 'analytics', key: 'write_key' }, parts);
  }

  /** Forced events are those that the shop wants even where it wants no others. */
  async track(eventName: string, properties: JsonMap, isForced: boolean): Promise<void> {
    const { parts } = this;
    const mayLeave = async () => {
      const { track, shouldTrackAllEvents, trackDenyList } = await this.settings();
      const rules = {
        track: track || isForced,
        shouldTrackAllEvents: shouldTrackAllEvents && isForced,
        trackDenyList,
      };
      return mayHear(eventName, rules, parts);
    };
    const details = { eventName, anonymousId: anonymousId(parts), properties: withoutNothing(properties) };
    await this.call('track', details, mayLeave);
  }

  async identify(traits: UserTraits): Promise<void> {
    if (!(await this.isThere())) return;
    await this.sendTraits(traits);
    if (!readSpecialRoutes(this.parts.device.store).analyticsIdentify || !(await isTargeting(this.parts))) return;
    this.parts.runOnPage({ action: 'action:identify', type: 'get', parameters: {} });
  }

  async sendTraits(traits: UserTraits): Promise<void> {
    const { parts } = this;
    const { identifyAsTransactional, obfuscateIdentifyWhenDeny } = await this.settings();
    const isGranted = await isTargeting(parts);
    const shown = maskedIf(obfuscateIdentifyWhenDeny && !isGranted);
    const { userId, uniqueUserId, email, phone, firstName, lastName, fullName, city, state, country } = traits;
    const sent = withoutNothing({
      anonymousId: anonymousId(parts) ?? '',
      email: shown(email),
      phone: shown(phone),
      unique_user_id: uniqueUserId,
      userId,
      city: shown(city),
      state: shown(state),
      country,
      firstName: shown(firstName),
      lastName: shown(lastName),
      fullName: shown(fullName),
      user_coupon_id: traits.accountIds[0],
    });
    // Whatever was written in full for a shopper who allowed it waits in full, and leaves only if that still holds.
    const mayLeave = async () => (isGranted ? isTargeting(parts) : identifyAsTransactional);
    await this.call('identify', { userId, traits: sent }, mayLeave);
  }

  private async settings() {
    return AnalyticsSettings.read(await this.parts.sections.read('analytics'));
  }
}
