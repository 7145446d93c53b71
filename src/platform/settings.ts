import type { KeyValueStore } from './keyValueStore';
import { randomId } from './randomId';

/** Settings that several parts of the app read. "persistent:" keeps them when the shopper signs out. */

const installationKey = 'persistent:installation_id';

/** Names this installation of the app, from its first start on. */
export function installationId(store: KeyValueStore): string {
  const stored = store.read(installationKey);
  if (stored) return stored;
  const id = randomId();
  store.write(installationKey, id);
  return id;
}

export interface StoredLocale {
  /** A language tag such as "es-CO". */
  readonly language: string | undefined;
  /** A country code such as "CO". */
  readonly country: string | undefined;
}

export function storedLocale(store: KeyValueStore): StoredLocale {
  return { language: store.read('persistent:language'), country: store.read('persistent:country') };
}
