import { systemVersion } from './appInfo';
import { closeWindow, setDocumentLanguage } from './browserWindow';
import { isOnline } from './connectivity';
import { browserDocumentStores, type DocumentStores } from './documentStores';
import { browserFileCache, type FileCache, memoryFileCache } from './fileCache';
import { browserKeyValueStore, type KeyValueStore, tabKeyValueStore } from './keyValueStore';
import { openAppStore, openExternally } from './openExternally';
import type { Phone } from './phone/phone';
import { browserSecretStore, type SecretStore } from './secretStore';
import { fetchTranslations } from './texts/fetchTranslations';
import { withLock } from './withLock';

/**
 * The phone, as the rest of the app knows it. What every start needs of it is one line here, all else one in
 * `phone/phone.ts`; `testDevice` has a stand-in for each.
 */
export interface Device {
  /** The app's settings. */
  readonly store: KeyValueStore;
  /** What is forgotten with the tab. */
  readonly tabStore: KeyValueStore;
  /** What nobody may read from the phone's storage: the shopper's tokens. */
  readonly secrets: SecretStore;
  readonly documents: DocumentStores;
  readonly fileCache: FileCache;
  readonly isOnline: typeof isOnline;
  /** Nobody sees the app. The phone may end it at any time, and what needs longer than a promise is lost then. */
  readonly isAppHidden: () => boolean;
  /** What is done under a name that another tab has taken waits until that tab is done or gone. */
  readonly withLock: typeof withLock;
  readonly systemVersion: typeof systemVersion;
  readonly openExternally: typeof openExternally;
  readonly openAppStore: typeof openAppStore;
  /** The way to another site, and back from it. */
  readonly visitSite: (address: string) => Promise<boolean>;
  readonly returnFromSite: () => Promise<void>;
  readonly setDocumentLanguage: typeof setDocumentLanguage;
  readonly fetchTranslations: typeof fetchTranslations;
  readonly closeWindow: typeof closeWindow;
  /** What only some pages ask of the phone. */
  readonly loadPhone: () => Promise<Phone>;
}

export function browserDevice(): Device {
  return {
    store: browserKeyValueStore(),
    tabStore: tabKeyValueStore(),
    secrets: browserSecretStore(),
    documents: browserDocumentStores(),
    // Over plain http, as on a phone that tries out a developer's app, the browser has no cache for us.
    fileCache: isSecureContext ? browserFileCache : memoryFileCache(),
    isOnline,
    isAppHidden: () => document.hidden,
    withLock,
    systemVersion,
    openExternally,
    openAppStore,
    async visitSite(address) {
      const { href } = location;
      return (await import('./visitSite')).visitSite(address, href);
    },
    returnFromSite: async () => (await import('./visitSite')).returnFromSite(),
    setDocumentLanguage,
    fetchTranslations,
    closeWindow,
    loadPhone: async () => (await import('./phone/phone')).phone,
  };
}
