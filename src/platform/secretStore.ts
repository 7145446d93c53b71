import { openEncryptedStore } from './encryptedStore';

type Secrets = Readonly<Record<string, string | undefined>>;

/**
 * Encrypts and stores short texts, such as the shopper's tokens. `write` stores all of its texts or none. `read`
 * returns undefined for a text that can't be read.
 */
export interface SecretStore {
  read(keys: readonly string[]): Promise<Secrets>;
  write(texts: Readonly<Record<string, string>>): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
}

/** Stores secrets encrypted, or only in memory when the browser can't encrypt. */
export function createEncryptedOrMemoryStore(): SecretStore {
  let opening: Promise<SecretStore> | undefined;
  const store = () => {
    opening ??= openEncryptedStore().catch(() => memorySecretStore());
    return opening;
  };
  return {
    read: async (keys) => (await store()).read(keys),
    write: async (texts) => (await store()).write(texts),
    remove: async (keys) => (await store()).remove(keys),
  };
}

export function memorySecretStore(): SecretStore {
  const entries = new Map<string, string>();
  return {
    read: async (keys) => Object.fromEntries(keys.map((key) => [key, entries.get(key) || undefined])),
    async write(written) {
      for (const [key, text] of Object.entries(written)) entries.set(key, text);
    },
    async remove(keys) {
      for (const key of keys) entries.delete(key);
    },
  };
}
