import { readLocaleIfStored } from '../../platform/settings';
import { boolean } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { OutsideDependencies } from './dependencies';
import { isTargetingOnWithNeededConsent } from './eventRules';
import { deviceRiskKey } from './identifiers';
import { OutsideService } from './outsideService';
import type { UserTraits } from './traits';

const FraudDetectionSettings = record('FraudDetectionSettings', {
  logEnabled: boolean(true),
  visitsEnabledByDefault: boolean(true),
  installedAppsCollectionEnabled: boolean(true),
  backgroundWakeupEnabled: boolean(true),
  screenTrackingEnabled: boolean(true),
  privacyConsentRequired: boolean(false),
});

/** The fraud detection service, which recognises phones that were used for fraud before. */
export class DeviceRisk extends OutsideService {
  private knowsAccount = false;

  constructor(dependencies: OutsideDependencies) {
    super({ section: 'fraud_detection', key: 'api_key' }, dependencies);
  }

  /** Requests an id for this phone, unless it already has one. If the fraud detection isn't allowed, deletes the id. */
  async requestMissingOrDeleteForbiddenRiskId(): Promise<void> {
    const { tabStore } = this.dependencies.device;
    if (!(await this.isAllowedBySettingsOrConsent())) return tabStore.remove(deviceRiskKey);
    if (tabStore.read(deviceRiskKey)) return;
    const { installationId } = await this.requestOrEmptyMap('init', await this.loadSettings());
    if (typeof installationId === 'string') tabStore.write(deviceRiskKey, installationId);
  }

  async sendAccountIfAllowed({ uniqueUserId }: UserTraits): Promise<void> {
    const { country = '' } = readLocaleIfStored(this.dependencies.device.store);
    this.knowsAccount = true;
    await this.queueCall('setAccountId', { accountId: `${country}_${uniqueUserId}` }, () =>
      this.isAllowedBySettingsOrConsent(),
    );
  }

  /**
   * Tells the service that the shopper has signed out, so that the next shopper's activity isn't attributed to this
   * account.
   */
  async clearAccount(): Promise<void> {
    if (this.knowsAccount) await this.queueCall('clearAccountId', {}, () => this.isAllowedBySettingsOrConsent());
    this.knowsAccount = false;
  }

  private async isAllowedBySettingsOrConsent(): Promise<boolean> {
    return !(await this.loadSettings()).privacyConsentRequired || isTargetingOnWithNeededConsent(this.dependencies);
  }

  private async loadSettings(): Promise<RecordOf<typeof FraudDetectionSettings>> {
    return FraudDetectionSettings.read(await this.dependencies.sections.readAfterDueRefresh('fraud_detection'));
  }
}
