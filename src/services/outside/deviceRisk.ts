import { storedLocale } from '../../platform/settings';
import { boolean } from '../../records/codecs';
import { record } from '../../records/record';
import { isTargeting } from './eventRules';
import { deviceRiskKey } from './identifiers';
import type { OutsideParts } from './parts';
import { OutsideService } from './service';
import type { UserTraits } from './traits';

const FraudDetectionSettings = record('FraudDetectionSettings', {
  logEnabled: boolean(true),
  visitsEnabledByDefault: boolean(true),
  installedAppsCollectionEnabled: boolean(true),
  backgroundWakeupEnabled: boolean(true),
  screenTrackingEnabled: boolean(true),
  privacyConsentRequired: boolean(false),
});

/** The service that recognises phones from which others have cheated. */
export class DeviceRisk extends OutsideService {
  private knowsAccount = false;

  constructor(parts: OutsideParts) {
    super({ section: 'fraud_detection', key: 'api_key' }, parts);
  }

  async begin(): Promise<void> {
    const { tabStore } = this.parts.device;
    if (!(await this.isAllowed())) return tabStore.remove(deviceRiskKey);
    if (tabStore.read(deviceRiskKey)) return;
    const { installationId } = await this.ask('init', await this.settings());
    if (typeof installationId === 'string') tabStore.write(deviceRiskKey, installationId);
  }

  async identify({ uniqueUserId }: UserTraits): Promise<void> {
    const { country = '' } = storedLocale(this.parts.device.store);
    this.knowsAccount = true;
    await this.call('setAccountId', { accountId: `${country}_${uniqueUserId}` }, () => this.isAllowed());
  }

  /** What the next one does on this phone is not for the account of the last. */
  async forget(): Promise<void> {
    if (this.knowsAccount) await this.call('clearAccountId', {}, () => this.isAllowed());
    this.knowsAccount = false;
  }

  private async isAllowed(): Promise<boolean> {
    return !(await this.settings()).privacyConsentRequired || isTargeting(this.parts);
  }

  private async settings() {
    return FraudDetectionSettings.read(await this.parts.sections.read('fraud_detection'));
  }
}
