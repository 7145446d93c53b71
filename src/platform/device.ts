import { systemVersion } from './appInfo';
import { closeWindowOrThrow, setDocumentLanguageAndDirection } from './browserWindow';
import { isOnline } from './connectivity';
import { type DocumentStores, openDocumentDatabase } from './documentStores';
import { browserFileCache, type FileCache, memoryFileCache } from './fileCache';
import { browserKeyValueStore, type KeyValueStore, tabKeyValueStore } from './keyValueStore';
import { runWheneverHiddenIncludingNow } from './onHidden';
import { openAppStore, openInNewTabOrHere } from './openExternally';
import type { Phone } from './phone/phone';
import { createEncryptedOrMemoryStore, type SecretStore } from './secretStore';
import { fetchTranslationsOrEmptyIf404 } from './texts/fetchTranslationsOrEmptyIf404';
import { withLock } from './withLock';

/**
 * The phone features that the app needs every time it starts. Features that only some pages need are in
 * `phone/phone.ts`. Tests replace all of these features with `testDevice`.
 */
export interface Device {
  /** Settings that stay after the app is closed. */
  readonly store: KeyValueStore;
  /** Settings of this browser tab, deleted when the tab is closed. */
  readonly tabStore: KeyValueStore;
  /** Encrypted texts, such as the shopper's tokens. */
  readonly secrets: SecretStore;
  readonly documents: DocumentStores;
  readonly fileCache: FileCache;
  readonly isOnline: typeof isOnline;
  /**
   * Runs a function that must finish before the phone closes the app. The phone can close an app in the background at
   * any moment, so the function must be synchronous.
   */
  readonly onHidden: typeof runWheneverHiddenIncludingNow;
  /** Runs a task while no other tab runs one with the same name. */
  readonly withLock: typeof withLock;
  readonly systemVersion: typeof systemVersion;
  readonly openExternally: typeof openInNewTabOrHere;
  readonly openAppStore: typeof openAppStore;
  /** Opens another site in the same tab, for example to sign in. `goBackToApp` returns to the app's page. */
  readonly visitSite: (address: string) => Promise<boolean>;
  readonly goBackToApp: () => Promise<void>;
  readonly setDocumentLanguage: typeof setDocumentLanguageAndDirection;
  readonly fetchTranslations: typeof fetchTranslationsOrEmptyIf404;
  readonly closeWindowOrThrow: typeof closeWindowOrThrow;
  /** Loads the functions that only some pages need, such as the camera. */
  readonly loadPhone: () => Promise<Phone>;
}

/** Creates the storage, network and window services on top of the browser's APIs. */
export function createDeviceServices(): Device {
  return {
    store: browserKeyValueStore(),
    tabStore: tabKeyValueStore(),
    secrets: createEncryptedOrMemoryStore(),
    documents: openDocumentDatabase(),
    // Browsers have no Cache API over plain http, as when a developer opens the app on a phone.
    fileCache: isSecureContext ? browserFileCache : memoryFileCache(),
    isOnline,
    onHidden: runWheneverHiddenIncludingNow,
    withLock,
    systemVersion,
    openExternally: openInNewTabOrHere,
    openAppStore,
    async visitSite(address) {
      const { href } = location;
      return (await import('./visitSite')).visitSite(address, href);
    },
    goBackToApp: async () => (await import('./visitSite')).goBackPastVisitedSite(),
    setDocumentLanguage: setDocumentLanguageAndDirection,
    fetchTranslations: fetchTranslationsOrEmptyIf404,
    closeWindowOrThrow,
    loadPhone: async () => (await import('./phone/phone')).phone,
  };
}
