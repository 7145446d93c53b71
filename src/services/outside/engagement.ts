import { readLocaleIfStored } from '../../platform/settings';
import { boolean, integer, isMap, type JsonMap, map, real, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { OutsideDependencies } from './dependencies';
import { eventRules, isDefined, isEventAllowedByRulesOrConsent, omitNullish } from './eventRules';
import { OutsideService } from './outsideService';
import type { UserTraits } from './traits';

const CustomerEngagementSettings = record('CustomerEngagementSettings', {
  ...eventRules,
  /**
   * For each purchase event, the names of the properties that contain the product, the price, the currency and the
   * quantity.
   */
  purchaseEventInfo: map({}),
  sendPurchaseAsCustom: boolean(false),
  blockSubscription: boolean(false),
});

/** The name of a special event. Its properties are stored as attributes of the shopper. */
export const attributesEvent = 'event:attributes';

type ServiceCall = readonly [operation: string, details: JsonMap];

/** The customer engagement service, which sends emails and push messages to shoppers. */
export class Engagement extends OutsideService {
  constructor(dependencies: OutsideDependencies) {
    super({ section: 'notification', key: 'apiKey' }, dependencies);
  }

  async queueEventIfRulesOrConsentAllow(eventName: string, properties: JsonMap): Promise<void> {
    const maySend = async () => isEventAllowedByRulesOrConsent(eventName, await this.loadSettings(), this.dependencies);
    // Without permission, there is nothing to prepare. The permission is checked again when the event is sent.
    if (!(await maySend())) return;
    const calls = await this.createCalls(eventName, omitNullish(properties));
    for (const [operation, details] of calls) await this.queueCall(operation, details, maySend);
  }

  /** Converts an event to calls of the service. Purchases and the shopper's attributes have calls of their own. */
  private async createCalls(eventName: string, properties: JsonMap): Promise<readonly ServiceCall[]> {
    if (eventName === attributesEvent) return Object.entries(properties).map(createAttributeCall);
    const { purchaseEventInfo, sendPurchaseAsCustom } = await this.loadSettings();
    const customEvent: ServiceCall = ['logCustomEvent', { eventName, properties }];
    if (!Object.hasOwn(purchaseEventInfo, eventName)) return [customEvent];
    const purchase = readPurchase(purchaseEventInfo[eventName], properties);
    const purchaseEvent: ServiceCall = ['logPurchase', { ...purchase, properties }];
    return sendPurchaseAsCustom ? [purchaseEvent, customEvent] : [purchaseEvent];
  }

  async identifyUserIfAllowed(traits: UserTraits): Promise<void> {
    const { userId, uniqueUserId } = traits;
    await this.queueEventIfRulesOrConsentAllow('User Identified', { userId: uniqueUserId });
    await this.queueCallToSendIfIdentifyingAllowed('changeUser', { userId });
    await this.queueCallToSendIfIdentifyingAllowed('addAlias', { aliasName: 'userId', aliasLabel: uniqueUserId });
    await this.sendTraits(traits);
  }

  /**
   * Sends what is known about the shopper, with a separate call for each trait. Without permission to identify the
   * shopper, nothing is sent.
   */
  async sendTraits(traits: UserTraits): Promise<void> {
    const { city, state, email, phone, firstName, lastName, newUser, accountIds } = traits;
    const { country, language } = readLocaleIfStored(this.dependencies.device.store);
    const [account] = accountIds;
    const calls: readonly ServiceCall[] = [
      ['setCountry', { country }],
      ['setHomeCity', { homeCity: city }],
      ['setStringCustomUserAttribute', { key: 'state', value: state }],
      ['setLanguage', { language }],
      ['setEmail', { email }],
      ['addAlias', { aliasName: 'email', aliasLabel: email }],
      ['setPhoneNumber', { phoneNumber: phone }],
      ['addAlias', { aliasName: 'phone', aliasLabel: phone }],
      ['setFirstName', { firstName }],
      ['setLastName', { lastName }],
      // Only sent for new shoppers.
      ['setBoolCustomUserAttribute', { key: 'newUser', value: newUser ? true : undefined }],
      ['setStringCustomUserAttribute', { key: 'user_coupon_id', value: account }],
    ];
    for (const [operation, details] of calls) {
      const isTraitKnown = Object.values(details).every(isDefined);
      if (isTraitKnown) await this.queueCallToSendIfIdentifyingAllowed(operation, details);
    }
    // The calls were only queued above. Send them now, but don't let the caller wait for the response.
    void this.sendAllowedAndDropOthersNow();
  }

  async sendLanguageIfIdentifyingAllowed(language: string): Promise<void> {
    if (language === '') return;
    await this.queueCallToSendIfIdentifyingAllowed('setLanguage', { language });
    await this.sendAllowedAndDropOthersNow();
  }

  async sendTokenAndSubscribeIfAllowed(pushToken: string): Promise<void> {
    await this.queueCallToSendIfIdentifyingAllowed('registerPushToken', { pushToken });
    if (!(await this.loadSettings()).blockSubscription) {
      await this.queueCallToSendIfIdentifyingAllowed('setPushNotificationSubscriptionType', {
        type: 'SubscriptionType.subscribed',
      });
    }
    await this.sendAllowedAndDropOthersNow();
  }

  private queueCallToSendIfIdentifyingAllowed(operation: string, details: JsonMap): Promise<void> {
    return this.queueCall(operation, details, () => this.mayIdentifyBySettingsOrConsent());
  }

  private async loadSettings(): Promise<RecordOf<typeof CustomerEngagementSettings>> {
    return CustomerEngagementSettings.read(await this.dependencies.sections.readAfterDueRefresh('notification'));
  }
}

function createAttributeCall([key, value]: [key: string, value: unknown]): ServiceCall {
  if (Array.isArray(value)) return ['addToCustomAttributeArray', { key, value: JSON.stringify(value) }];
  if (typeof value === 'boolean') return ['setBoolCustomUserAttribute', { key, value }];
  if (typeof value === 'number') {
    return [Number.isInteger(value) ? 'setIntCustomUserAttribute' : 'setDoubleCustomUserAttribute', { key, value }];
  }
  return ['setStringCustomUserAttribute', { key, value: isMap(value) ? JSON.stringify(value) : value }];
}

const Purchase = record('Purchase', {
  productId: text(''),
  currencyCode: text(''),
  price: real(0),
  quantity: integer(1),
});

/**
 * Reads a purchase from the properties of an event. `names` contains the name of the property for each field of the
 * purchase.
 */
function readPurchase(names: unknown, properties: JsonMap): JsonMap {
  const entries = isMap(names) ? Object.entries(names) : [];
  return Purchase.read(Object.fromEntries(entries.map(([part, name]) => [part, properties[String(name)]])));
}
