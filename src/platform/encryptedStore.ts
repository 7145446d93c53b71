import { createDatabaseWithMemoryFallback, type Table } from './database';
import { withLock } from './withLock';

/** An encrypted text, as it is stored. */
interface EncryptedText {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly content: ArrayBuffer;
}

const storeName = 'secrets';
/** The key under which the encryption key is stored. No secret has this name. */
const keyName = 'encryption key';
const algorithm = 'AES-GCM';

/** Stores secrets encrypted in the browser's database. Fails if the browser can't encrypt. */
export async function openEncryptedStore() {
  if (!crypto.subtle) throw new Error('Encryption needs https.');
  const table = createDatabaseWithMemoryFallback('orvanta.secrets', [storeName]).table(storeName);
  const key = await loadEncryptionKey(table);

  async function encrypt(name: string, text: string): Promise<EncryptedText> {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    return {
      nonce,
      content: await crypto.subtle.encrypt(createCipherParameters(name, nonce), key, new TextEncoder().encode(text)),
    };
  }
  async function decrypt(name: string, encrypted: EncryptedText | undefined): Promise<string | undefined> {
    if (!encrypted) return undefined;
    try {
      const text = await crypto.subtle.decrypt(createCipherParameters(name, encrypted.nonce), key, encrypted.content);
      return new TextDecoder().decode(text) || undefined;
    } catch {
      // The text was changed by somebody else, or encrypted with a key that has been deleted.
      return undefined;
    }
  }

  return {
    async read(names: readonly string[]): Promise<Record<string, string | undefined>> {
      const encrypted = await table.get(names);
      const texts = names.map(
        async (name, index) => [name, await decrypt(name, encrypted[index] as EncryptedText)] as const,
      );
      return Object.fromEntries(await Promise.all(texts));
    },
    async write(texts: Readonly<Record<string, string>>): Promise<void> {
      const encrypting = Object.entries(texts).map(async ([name, text]) => [name, await encrypt(name, text)] as const);
      await table.put(new Map(await Promise.all(encrypting)));
    },
    remove: table.remove,
  };
}

/** Binds each text to its name: a text that is copied to another name can't be decrypted. */
function createCipherParameters(name: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: algorithm, iv, additionalData: new TextEncoder().encode(name) };
}

/** Returns the encryption key, which is created at the first start. Scripts can use the key but not read it. */
async function loadEncryptionKey(table: Table): Promise<CryptoKey> {
  const findKey = async () => (await table.get([keyName]))[0] as CryptoKey | undefined;
  const existingKey = await findKey();
  if (existingKey) return existingKey;
  return withLock(keyName, async () => {
    // Another tab may have created a key in the meantime.
    const keyOfOtherTab = await findKey();
    if (keyOfOtherTab) return keyOfOtherTab;
    const newKey = await crypto.subtle.generateKey({ name: algorithm, length: 256 }, false, ['encrypt', 'decrypt']);
    await table.put(new Map([[keyName, newKey]]));
    return newKey;
  });
}
