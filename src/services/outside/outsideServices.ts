import type { JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { Analytics } from './analytics';
import { Attribution } from './attribution';
import type { OutsideDependencies } from './dependencies';
import { DeviceRisk } from './deviceRisk';
import { Engagement } from './engagement';
import type { Incidents } from './incidents';
import { Monitoring } from './monitoring';
import { readTraits, type UserTraits } from './traits';

/**
 * The services that do not belong to the shop. Each asks for itself what it may hear, every time. None keeps another, or
 * the shopper, from anything.
 */
export class OutsideServices {
  readonly engagement: Engagement;
  private readonly analytics: Analytics;
  private readonly attribution: Attribution;
  private readonly deviceRisk: DeviceRisk;
  private readonly monitoring: Monitoring;
  /** Ends when all events so far are with their services. */
  private eventsDelivered: Promise<void> = Promise.resolve();

  constructor(
    readonly parts: OutsideDependencies,
    incidents: Incidents,
  ) {
    this.engagement = new Engagement(parts);
    this.analytics = new Analytics(parts);
    this.attribution = new Attribution(parts);
    this.deviceRisk = new DeviceRisk(parts);
    this.monitoring = new Monitoring(parts, incidents);
  }

  /** At the start, after a sign-out, and whenever the shopper has allowed or forbidden something. */
  async startAllowedServices(): Promise<void> {
    await this.callEach([this.deviceRisk, this.monitoring, this.attribution], (service) => service.begin());
    await this.identify();
  }

  track(event: string, properties: JsonMap, isForced = false): Promise<void> {
    const telling = this.callEach([this.analytics, this.engagement, this.attribution], (service) =>
      service.track(event, properties, isForced),
    );
    this.eventsDelivered = this.eventsDelivered.then(() => telling);
    return telling;
  }

  /** Says who has signed in. */
  async identify(): Promise<void> {
    const tokens = await this.parts.session.readTokens();
    if (!tokens) return this.monitoring.forgetUser();
    const traits = await readTraits(tokens.token, this.parts);
    const services = [this.analytics, this.engagement, this.attribution, this.deviceRisk, this.monitoring];
    await this.callEach(services, (service) => service.identify(traits));
  }

  /** Where this phone's push messages go. */
  registerPushToken(token: string): Promise<void> {
    return this.callEach([this.engagement, this.attribution], (service) => service.registerPushToken(token));
  }

  /** Pages know more of the shopper, or know it better. */
  async updateUser(changes: Partial<UserTraits>): Promise<void> {
    const tokens = await this.parts.session.readTokens();
    const traits = copyWith(await readTraits(tokens?.token ?? '', this.parts), changes);
    await this.callEach(
      [
        () => this.analytics.sendTraits(traits),
        () => this.engagement.sendDetails(traits),
        () => this.attribution.sendAttributes(traits),
      ],
      (send) => send(),
    );
  }

  /** The shopper signs out. */
  async forgetUser(): Promise<void> {
    await this.deviceRisk.forget().catch(this.parts.report);
    await this.flush();
  }

  /** The app may not come back. */
  async flush(): Promise<void> {
    await this.eventsDelivered;
    const services = [this.analytics, this.engagement, this.attribution, this.deviceRisk, this.monitoring];
    await this.callEach(services, (service) => service.flush());
  }

  /** All at once, whatever becomes of each: one that is slow, or an app that closes, must not keep the others waiting. */
  private async callEach<Service>(
    services: readonly Service[],
    ask: (service: Service) => Promise<void>,
  ): Promise<void> {
    await Promise.all(services.map((service) => ask(service).catch(this.parts.report)));
  }
}
