import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { JsonMap } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { OutsideDependencies } from './dependencies';
import { eventRules, isAllowedWithoutConsent, isTargetingOnWithNeededConsent, omitNullish } from './eventRules';
import { ensureAnonymousIdIfAllowed } from './identifiers';
import { OutsideService } from './outsideService';
import type { UserTraits } from './traits';

export interface TrackOptions {
  /** Whether the event is reported even if the shop's settings turn product analytics off. */
  readonly evenIfTurnedOff?: boolean;
}

const AnalyticsSettings = record('AnalyticsSettings', eventRules);

/** The product analytics service, which shows what shoppers do in the app and where they give up. */
export class Analytics extends OutsideService {
  constructor(dependencies: OutsideDependencies) {
    super({ section: 'analytics', key: 'write_key' }, dependencies);
  }

  /**
   * Reports an event if the shopper has consented and the shop's settings turn events on. With `evenIfTurnedOff`, only
   * the consent counts, and events that need no consent are always reported.
   */
  async queueEventIfAllowed(
    eventName: string,
    properties: JsonMap,
    { evenIfTurnedOff = false }: TrackOptions,
  ): Promise<void> {
    const details = {
      eventName,
      anonymousId: ensureAnonymousIdIfAllowed(this.dependencies),
      properties: omitNullish(properties),
    };
    await this.queueCall('track', details, () => this.isEventAllowedOrExempt(eventName, evenIfTurnedOff));
  }

  private async isEventAllowedOrExempt(eventName: string, evenIfTurnedOff: boolean): Promise<boolean> {
    const settings = await this.loadSettings();
    const isExempt = evenIfTurnedOff && isAllowedWithoutConsent(eventName, settings);
    const isTurnedOn = evenIfTurnedOff || settings.track;
    return isExempt || (isTurnedOn && isTargetingOnWithNeededConsent(this.dependencies));
  }

  /**
   * Sends the shopper's data. If the shopper allows analytics, also makes the backend link the analytics data of this
   * phone to the shopper's account.
   */
  async sendTraitsAndRunIdentifyAction(traits: UserTraits): Promise<void> {
    if (!(await this.isConfigured())) return;
    await this.sendTraits(traits);
    const { device, runOnPage } = this.dependencies;
    const { analyticsIdentify: identifyPath } = readHomeAndSpecialPagePaths(device.store);
    if (identifyPath && (await isTargetingOnWithNeededConsent(this.dependencies)))
      runOnPage({ action: 'action:identify', type: 'get', parameters: {} });
  }

  /** Sends the shopper's data. Without consent, the shop's settings decide whether it is masked or not sent at all. */
  async sendTraits(traits: UserTraits): Promise<void> {
    await this.queueCallWithTraits('identify', traits, (sentTraits) => ({
      userId: traits.userId,
      traits: createAnalyticsTraits(sentTraits, ensureAnonymousIdIfAllowed(this.dependencies)),
    }));
  }

  private async loadSettings(): Promise<RecordOf<typeof AnalyticsSettings>> {
    return AnalyticsSettings.read(await this.dependencies.sections.readAfterDueRefresh('analytics'));
  }
}

/** Converts traits to the format of the service. */
function createAnalyticsTraits(traits: UserTraits, anonymousId = ''): JsonMap {
  const { userId, uniqueUserId, email, phone, firstName, lastName, fullName, city, state, country } = traits;
  const names = { firstName, lastName, fullName };
  const ids = { anonymousId, userId, unique_user_id: uniqueUserId, user_coupon_id: traits.accountIds[0] };
  return omitNullish({ ...ids, ...names, email, phone, city, state, country });
}
