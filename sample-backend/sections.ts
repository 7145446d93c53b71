import { createCipheriv } from 'node:crypto';
import { keptKey } from './database';
import { signInSettings } from './identity/client';
import { outsideKeys } from './outsideServices';
import { pushKey } from './push';

/**
 * What the flag service decides for the sample shop: one section of settings for each flag. Keys that begin with
 * "encrypted_" have values that only the app can read.
 */
export function sections(host: string): Readonly<Record<string, object>> {
  return {
    analytics: {
      ...others('analytics'),
      write_key_android: outsideKeys.analytics,
      track: true,
      sendContext: true,
      trackDenyList: [],
    },
    analytics_account_identifier: { shouldUseUuid: true, shouldFixCase: false },
    auth: signInSettings,
    deep_link: { launchUrlDenyList: [], deferredDeepLinkList: ['https://go.zuvo.example/'] },
    fraud_detection: {
      ...others('risk'),
      encrypted_api_key_android: encrypted(outsideKeys.risk),
      privacyConsentRequired: true,
    },
    marketing_analytics: {
      ...others('attribution'),
      encrypted_devKey_android: encrypted(outsideKeys.attribution),
      track: true,
      eventRemapping: { 'Order Placed': [{ propertyName: 'total', remappedName: 'revenue', valueType: 'double' }] },
    },
    monitoring: { ...others('monitoring'), requestTimeout: 20 },
    notification: {
      ...others('messages'),
      encrypted_apiKey_android: encrypted(outsideKeys.messages),
      senderId: pushKey,
      // Whoever has ordered likes to hear of it.
      initializationRoute: '/thanks',
      track: true,
      purchaseEventInfo: { 'Order Placed': { productId: 'products', currencyCode: 'currency', price: 'total' } },
    },
    privacy_config: {
      supported_countries: ['us', 'co', 'eg'],
      categories: { performance: 'C0002', targeting: 'C0004' },
      api_key_android: 'sample-app',
      read_preferences_domain: `${host}/api/consent`,
      write_preferences_domain: `${host}/api/consent`,
      notification_collection_endpoint_id: 'notifications',
      preference_center_id: 'shop',
      client_id: 'sample-consent',
      encrypted_client_secret: encrypted('sample-consent-secret'),
      encrypted_private_key: encrypted(consentKey()),
    },
    security: {
      enable: true,
      encrypted_device_certificate: encrypted(keptKey('device key')),
      expiration_time_in_seconds: 3600,
      key_identification: 'sample-shop',
      min_version: '1.0.0',
    },
  };
}

/** Where the app tells a service of others what it may know. */
function others(service: keyof typeof outsideKeys): { readonly endpoint: string } {
  return { endpoint: `/api/others/${service}` };
}

/** With it the app signs what it tells the consent service. */
export function consentKey(): string {
  return keptKey('consent key');
}

/** Key and counter come from the passphrase that the app was built with. */
function encrypted(text: string): string {
  const passphrase: string = import.meta.env.VITE_SECTION_PASSPHRASE;
  const letters = Buffer.from(passphrase + [...passphrase].reverse().join('')).toString('base64');
  const counter = [...letters].reverse().join('').slice(0, 16);
  const cipher = createCipheriv('aes-256-ctr', letters.slice(0, 32), counter);
  const filler = 16 - (Buffer.byteLength(text) % 16);
  return cipher.update(text + String.fromCharCode(filler).repeat(filler)).toString('base64');
}
