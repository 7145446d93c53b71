import { storedLocale } from '../../platform/settings';
import { boolean, isMap, type JsonMap, listOf, map } from '../../records/codecs';
import { record } from '../../records/record';
import { campaignTarget } from '../links/campaign';
import { isCampaignLink } from '../links/deepLinkSettings';
import type { OutsideDependencies } from './dependencies';
import { attributesEvent } from './engagement';
import { eventRules, isTargetingAllowed, mayTrackEvent } from './eventRules';
import { OutsideService } from './outsideService';
import { RemappingRule, remapProperties } from './remapping';
import { maskValuesIf, type UserTraits } from './traits';

const MarketingSettings = record('MarketingSettings', {
  ...eventRules,
  obfuscateIdentifyWhenDeny: boolean(false),
  /** For each event, the rules that change its properties. */
  eventRemapping: map({}),
});

/** The attribution service. It knows from which campaign shoppers come, and what they do afterwards. */
export class Attribution extends OutsideService {
  private hasBegun = false;

  constructor(parts: OutsideDependencies) {
    super({ section: 'marketing_analytics', key: 'devKey' }, parts);
  }

  /** Starts the service. Its response can name the campaign that has led to the installation, and a page to open. */
  async begin(): Promise<void> {
    const { parts } = this;
    if (this.hasBegun || !(await isTargetingAllowed(parts))) return;
    this.hasBegun = true;
    const { onInstallConversionData: conversion, onDeepLinking: link } = await this.requestNow('initSdk');
    const payload = isMap(conversion) && conversion.payload;
    if (isMap(payload) && typeof payload.media_source === 'string') parts.navigation.mediaSource = payload.media_source;
    const found = isMap(link) && link.status === 'FOUND' && isMap(link.deepLink) ? link.deepLink : {};
    const target = isCampaignLink(String(found.link), parts) && campaignTarget(found);
    if (target) parts.openPage(target);
  }

  async track(eventName: string, properties: JsonMap): Promise<void> {
    const { parts } = this;
    const mayLeave = async () => mayTrackEvent(eventName, await this.settings(), parts);
    if (eventName === attributesEvent) {
      return this.queueCall('setAdditionalData', { customData: properties }, mayLeave);
    }
    if (!(await mayLeave())) return;
    const { eventRemapping } = await this.settings();
    const given = Object.hasOwn(eventRemapping, eventName) ? eventRemapping[eventName] : undefined;
    const rules = listOf(RemappingRule).read(given ?? []);
    // The rules change nested values. Other services receive the same properties, so the rules get a copy.
    const eventValues: Record<string, unknown> = {
      country: storedLocale(parts.device.store).country,
      ...structuredClone(properties),
    };
    for (const rule of rules) remapProperties(eventValues, rule);
    for (const { rootLevelAttribute = '' } of rules) {
      const value = eventValues[rootLevelAttribute];
      if (value !== undefined && typeof value !== 'string') eventValues[rootLevelAttribute] = JSON.stringify(value);
    }
    await this.queueCall('logEvent', { eventName, eventValues }, mayLeave);
  }

  async identify(traits: UserTraits): Promise<void> {
    const { userId } = traits;
    await this.queueCall('setCustomerUserId', { userId }, () => this.mayIdentify());
    await this.sendAttributes(traits);
  }

  /**
   * Sends the phone's push address. When push messages no longer reach it, the service knows that the app was removed.
   */
  async registerPushToken(token: string): Promise<void> {
    await this.queueCall('updateServerUninstallToken', { token }, () => this.mayIdentify());
  }

  async sendAttributes(traits: UserTraits): Promise<void> {
    const { parts } = this;
    const { obfuscateIdentifyWhenDeny } = await this.settings();
    const isGranted = await isTargetingAllowed(parts);
    const masked = maskValuesIf(obfuscateIdentifyWhenDeny && !isGranted);
    const shown = (value: string | undefined) => masked(value) ?? '';
    const { email, phone, firstName, lastName, fullName, city, state, accountIds } = traits;
    const { country = '', language = '' } = storedLocale(parts.device.store);
    const customData = {
      email: shown(email),
      phone: shown(phone),
      country,
      language,
      firstName: shown(firstName),
      lastName: shown(lastName),
      fullName: shown(fullName),
      city: shown(city),
      state: shown(state),
      ...(accountIds.length > 0 && { user_coupon_id: accountIds[0] }),
    };
    const mayLeave = isGranted ? () => isTargetingAllowed(parts) : () => this.mayIdentify();
    await this.queueCall('setAdditionalData', { customData }, mayLeave);
  }

  private async settings() {
    return MarketingSettings.read(await this.parts.sections.readFresh('marketing_analytics'));
  }
}
