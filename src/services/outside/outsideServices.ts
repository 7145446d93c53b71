import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { Analytics, type TrackOptions } from './analytics';
import { Attribution } from './attribution';
import type { OutsideDependencies } from './dependencies';
import { DeviceRisk } from './deviceRisk';
import { Engagement } from './engagement';
import type { Incidents } from './incidents';
import { Monitoring } from './monitoring';
import { readTraits, type UserTraits } from './traits';

/**
 * All services that don't belong to the shop. On every call, each service checks which data it is allowed to receive.
 * If a service fails, neither the other services nor the shopper are affected.
 */
export class OutsideServices {
  readonly engagement: Engagement;
  private readonly analytics: Analytics;
  private readonly attribution: Attribution;
  private readonly deviceRisk: DeviceRisk;
  private readonly monitoring: Monitoring;
  /** Resolves when all events so far were passed to the services. */
  private eventsDelivered: Promise<void> = Promise.resolve();

  constructor(
    readonly dependencies: OutsideDependencies,
    incidents: Incidents,
  ) {
    this.engagement = new Engagement(dependencies);
    this.analytics = new Analytics(dependencies);
    this.attribution = new Attribution(dependencies);
    this.deviceRisk = new DeviceRisk(dependencies);
    this.monitoring = new Monitoring(dependencies, incidents);
  }

  /**
   * Starts the services that the shopper allows, and stops all others. The attribution service can open the page of the
   * campaign that has led to the installation. Called at the start, after a sign-out, and when the shopper has changed
   * their consent.
   */
  async startOrStopServicesByConsent(): Promise<void> {
    await this.waitAndReportErrors([
      this.deviceRisk.requestMissingOrDeleteForbiddenRiskId(),
      this.monitoring.applyConsent(),
      this.attribution.startIfAllowedAndOpenCampaignPage(),
    ]);
  }

  /**
   * Reports an event to the analytics, engagement and attribution services. Services that may not receive the event are
   * skipped.
   */
  queueEventForAllowedServices(event: string, properties: JsonMap, options: TrackOptions = {}): Promise<void> {
    const delivery = this.waitAndReportErrors([
      this.analytics.queueEventIfAllowed(event, properties, options),
      this.engagement.queueEventIfRulesOrConsentAllow(event, properties),
      this.attribution.queueEventIfAllowed(event, properties),
    ]);
    this.eventsDelivered = this.eventsDelivered.then(() => delivery);
    return delivery;
  }

  /** Tells each service who is signed in, as far as the shopper's consent and the shop's settings allow. */
  async identifyOrForgetUser(): Promise<void> {
    const tokens = await this.dependencies.session.readStoredTokens();
    // Monitoring adds the user to all its reports, so it must forget a shopper who has signed out.
    if (!tokens) return this.monitoring.forgetUser();
    const traits = await readTraits(tokens.token, this.dependencies);
    await this.waitAndReportErrors([
      this.analytics.sendTraitsAndRunIdentifyAction(traits),
      this.engagement.identifyUserIfAllowed(traits),
      this.attribution.queueAllowedUserIdAndTraits(traits),
      this.deviceRisk.sendAccountIfAllowed(traits),
      this.monitoring.addUserToLaterReportsIfAllowed(traits),
    ]);
  }

  /** Gives the phone's push token to the services that are allowed to receive it. */
  registerPushTokenWhereAllowed(token: string): Promise<void> {
    return this.waitAndReportErrors([
      this.engagement.sendTokenAndSubscribeIfAllowed(token),
      this.attribution.queuePushTokenIfIdentifyingAllowed(token),
    ]);
  }

  /**
   * Sends the shopper's traits to the analytics, engagement and attribution services. The traits come from the access
   * token. `changes` replaces some of them, for example with an email address that a page has reported.
   */
  async sendAllTraitsWithChanges(changes: Partial<UserTraits>): Promise<void> {
    const tokens = await this.dependencies.session.readStoredTokens();
    const traits = copyWith(await readTraits(tokens?.token ?? '', this.dependencies), changes);
    await this.waitAndReportErrors([
      this.analytics.sendTraits(traits),
      this.engagement.sendTraits(traits),
      this.attribution.queueTraitsAsConsentAndSettingsAllow(traits),
    ]);
  }

  /** Tells the fraud detection service that the shopper has signed out. */
  async clearRiskAccount(): Promise<void> {
    await this.deviceRisk.clearAccount().catch(this.dependencies.report);
  }

  /**
   * Sends all waiting messages that are still allowed, and drops the others. Called when the app may be about to close.
   */
  async sendAllowedMessagesAndDropOthers(): Promise<void> {
    await this.eventsDelivered;
    const services = [this.analytics, this.engagement, this.attribution, this.deviceRisk, this.monitoring];
    await this.waitAndReportErrors(services.map((service) => service.sendAllowedAndDropOthersNow()));
  }

  /** Waits for calls to several services. If one fails, the error is reported, and the others go on. */
  private async waitAndReportErrors(calls: readonly Promise<void>[]): Promise<void> {
    await Promise.all(calls.map((call) => call.catch(this.dependencies.report)));
  }
}
