import { createLazilyOpenedDatabase, type Table } from './database';
import { withLock } from './withLock';

/** An encrypted text, as it is stored. */
interface EncryptedText {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly content: ArrayBuffer;
}

const storeName = 'secrets';
/**
 * The name of the database entry with the encryption key. The secrets are in the same table, so none of them may have
 * this name.
 */
const keyName = 'encryption key';
const algorithm = 'AES-GCM';

/** Stores secrets encrypted in the browser's database. Fails if the browser can't encrypt. */
export async function openEncryptedStore() {
  if (!crypto.subtle) throw new Error('Encryption needs https.');
  const table = createLazilyOpenedDatabase('orvanta.secrets', [storeName]).table(storeName);
  const key = await loadEncryptionKey(table);
  return {
    async read(names: readonly string[]): Promise<Record<string, string | undefined>> {
      const encrypted = (await table.get(names)) as readonly (EncryptedText | undefined)[];
      const texts = names.map(async (name, index) => [name, await decrypt(name, encrypted[index], key)] as const);
      return Object.fromEntries(await Promise.all(texts));
    },
    async write(texts: Readonly<Record<string, string>>): Promise<void> {
      const encrypting = Object.entries(texts).map(
        async ([name, text]) => [name, await encrypt(name, text, key)] as const,
      );
      await table.put(new Map(await Promise.all(encrypting)));
    },
    remove: table.remove,
  };
}

async function encrypt(name: string, text: string, key: CryptoKey): Promise<EncryptedText> {
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const parameters = createCipherParameters(name, nonce);
  return { nonce, content: await crypto.subtle.encrypt(parameters, key, new TextEncoder().encode(text)) };
}

/** Returns undefined if the text was changed by somebody else, or encrypted with a key that has been deleted. */
async function decrypt(name: string, text: EncryptedText | undefined, key: CryptoKey): Promise<string | undefined> {
  if (!text) return undefined;
  const decrypting = crypto.subtle.decrypt(createCipherParameters(name, text.nonce), key, text.content);
  const decrypted = await decrypting.catch(() => undefined);
  return new TextDecoder().decode(decrypted) || undefined;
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
