import { createCipheriv } from 'node:crypto';
import { loadOrCreatePrivateKey } from './database';
import { signInSettings } from './identity/client';
import { outsideServiceKeys } from './outsideServices';
import { pushKey } from './push';

/**
 * The settings that the feature flag service sends to the app, by the name of the flag. Values whose key starts with
 * "encrypted_" are encrypted, so that only the app can read them.
 */
export function createRemoteSettingsByFlagName(host: string): Readonly<Record<string, object>> {
  return {
    analytics: {
      ...serviceEndpoint('analytics'),
      write_key_android: outsideServiceKeys.analytics,
      track: true,
      sendContext: true,
      trackDenyList: [],
    },
    analytics_account_identifier: { shouldUseUuid: true, shouldFixCase: false },
    auth: signInSettings,
    deep_link: { launchUrlDenyList: [], deferredDeepLinkList: ['https://go.zuvo.example/'] },
    fraud_detection: {
      ...serviceEndpoint('risk'),
      encrypted_api_key_android: encryptForApp(outsideServiceKeys.risk),
      privacyConsentRequired: true,
    },
    marketing_analytics: {
      ...serviceEndpoint('attribution'),
      encrypted_devKey_android: encryptForApp(outsideServiceKeys.attribution),
      track: true,
      eventRemapping: { 'Order Placed': [{ propertyName: 'total', remappedName: 'revenue', valueType: 'double' }] },
    },
    monitoring: { ...serviceEndpoint('monitoring'), requestTimeout: 20 },
    notification: {
      ...serviceEndpoint('messages'),
      encrypted_apiKey_android: encryptForApp(outsideServiceKeys.messages),
      senderId: pushKey,
      // The app asks for permission to send push messages when this page opens: after an order, shoppers have a reason
      // to agree.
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
      encrypted_client_secret: encryptForApp('sample-consent-secret'),
      encrypted_private_key: encryptForApp(loadOrCreateConsentSigningKey()),
    },
    security: {
      enable: true,
      encrypted_device_certificate: encryptForApp(loadOrCreatePrivateKey('device key')),
      expiration_time_in_seconds: 3600,
      key_identification: 'sample-shop',
      min_version: '1.0.0',
    },
  };
}

/** The URL to which the app reports events for an outside service. */
function serviceEndpoint(service: keyof typeof outsideServiceKeys): { readonly endpoint: string } {
  return { endpoint: `/api/others/${service}` };
}

/** The private key with which the app signs its requests to the consent service. */
export function loadOrCreateConsentSigningKey(): string {
  return loadOrCreatePrivateKey('consent key');
}

/**
 * Encrypts a text with the passphrase that is built into the app. The key and the counter are derived from the
 * passphrase in the same way as in the app.
 */
function encryptForApp(text: string): string {
  const passphrase: string = import.meta.env.VITE_SECTION_PASSPHRASE;
  const letters = Buffer.from(passphrase + [...passphrase].reverse().join('')).toString('base64');
  const counter = [...letters].reverse().join('').slice(0, 16);
  const cipher = createCipheriv('aes-256-ctr', letters.slice(0, 32), counter);
  // The text is filled up to a multiple of 16 bytes. Each added byte contains the number of added bytes (PKCS #7).
  const paddingLength = 16 - (Buffer.byteLength(text) % 16);
  return cipher.update(text + String.fromCharCode(paddingLength).repeat(paddingLength)).toString('base64');
}
