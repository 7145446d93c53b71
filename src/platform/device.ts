import { systemVersion } from './appInfo';
import { isOnline } from './connectivity';
import { browserDocumentStores, type DocumentStores } from './documentStores';
import { browserFileCache, type FileCache, memoryFileCache } from './fileCache';
import { browserKeyValueStore, type KeyValueStore, tabKeyValueStore } from './keyValueStore';
import { oneAtATime } from './oneAtATime';
import { openOutside, openStore } from './outside';
import type { Phone } from './phone/phone';
import { browserSecretStore, type SecretStore } from './secretStore';
import { closeWindow, tellLanguage } from './surroundings';
import { fetchTranslations } from './texts/fetchTranslations';

/**
 * The phone, as the rest of the app knows it. What every start needs of it is one line here, all else one in
 * `phone/phone.ts`; `testDevice` has a stand-in for each.
 */
export interface Device {
  /** The app's settings. */
  readonly store: KeyValueStore;
  /** What is forgotten with the tab. */
  readonly tab: KeyValueStore;
  /** What nobody may read from the phone's storage: the shopper's tokens. */
  readonly secrets: SecretStore;
  readonly documents: DocumentStores;
  readonly cache: FileCache;
  readonly isOnline: typeof isOnline;
  /** Nobody sees the app. The phone may end it at any time, and what needs longer than a promise is lost then. */
  readonly isAway: () => boolean;
  /** What is done under a name that another tab has taken waits until that tab is done or gone. */
  readonly oneAtATime: typeof oneAtATime;
  readonly systemVersion: typeof systemVersion;
  readonly openOutside: typeof openOutside;
  readonly openStore: typeof openStore;
  /** The way to another site, and back from it. */
  readonly leaveFor: (address: string) => Promise<boolean>;
  readonly comeBack: () => Promise<void>;
  readonly tellLanguage: typeof tellLanguage;
  readonly fetchTranslations: typeof fetchTranslations;
  readonly closeWindow: typeof closeWindow;
  /** What only some pages ask of the phone. */
  readonly phone: () => Promise<Phone>;
}

export function browserDevice(): Device {
  return {
    store: browserKeyValueStore(),
    tab: tabKeyValueStore(),
    secrets: browserSecretStore(),
    documents: browserDocumentStores(),
    // Over plain http, as on a phone that tries out a developer's app, the browser has no cache for us.
    cache: isSecureContext ? browserFileCache : memoryFileCache(),
    isOnline,
    isAway: () => document.hidden,
    oneAtATime,
    systemVersion,
    openOutside,
    openStore,
    async leaveFor(address) {
      const { href } = location;
      return (await import('./leaving')).leaveFor(address, href);
    },
    comeBack: async () => (await import('./leaving')).comeBack(),
    tellLanguage,
    fetchTranslations,
    closeWindow,
    phone: async () => (await import('./phone/phone')).phone,
  };
}
