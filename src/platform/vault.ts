import { browserDatabase, type Transaction } from './database';

/** A text as it lies on the disk. */
interface Sealed {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly content: ArrayBuffer;
}

const storeName = 'secrets';
/** No secret has this name. */
const keyName = 'encryption key';
const algorithm = 'AES-GCM';

/** Secrets that lie encrypted in the browser's database. */
export async function openVault() {
  if (!crypto.subtle) throw new Error('Over plain http the browser encrypts nothing.');
  const { run } = browserDatabase('orvanta.secrets', [storeName]);
  const key = await encryptionKey(run);

  async function seal(name: string, text: string): Promise<Sealed> {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    return { nonce, content: await crypto.subtle.encrypt(cipher(name, nonce), key, new TextEncoder().encode(text)) };
  }
  async function unseal(name: string, sealed: Sealed | undefined): Promise<string | undefined> {
    if (!sealed) return undefined;
    try {
      const text = await crypto.subtle.decrypt(cipher(name, sealed.nonce), key, sealed.content);
      return new TextDecoder().decode(text) || undefined;
    } catch {
      // Somebody has changed it, or it belongs to a key that is gone.
      return undefined;
    }
  }

  return {
    async read(names: readonly string[]): Promise<Record<string, string | undefined>> {
      const sealed = await run(storeName, 'readonly', (store) => names.map((name) => store.get(name)));
      const texts = names.map(async (name, index) => [name, await unseal(name, sealed[index] as Sealed)] as const);
      return Object.fromEntries(await Promise.all(texts));
    },
    async write(texts: Readonly<Record<string, string>>): Promise<void> {
      const sealing = Object.entries(texts).map(async ([name, text]) => [name, await seal(name, text)] as const);
      const sealed = await Promise.all(sealing);
      await run(storeName, 'readwrite', (store) => sealed.map(([name, content]) => store.put(content, name)));
    },
    async remove(names: readonly string[]): Promise<void> {
      await run(storeName, 'readwrite', (store) => names.map((name) => store.delete(name)));
    },
  };
}

/** A text opens only under the name that it was stored with. */
function cipher(name: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: algorithm, iv, additionalData: new TextEncoder().encode(name) };
}

/** Made at the first start. The browser lets scripts use it, but never see it. */
async function encryptionKey(run: Transaction): Promise<CryptoKey> {
  const [known] = await run(storeName, 'readonly', (store) => [store.get(keyName)]);
  if (known) return known as CryptoKey;
  const made = await crypto.subtle.generateKey({ name: algorithm, length: 256 }, false, ['encrypt', 'decrypt']);
  // Another tab may have been quicker. Then its key stays.
  await run(storeName, 'readwrite', (store) => {
    const look = store.get(keyName);
    look.onsuccess = () => look.result ?? store.put(made, keyName);
    return [look];
  });
  const [key] = await run(storeName, 'readonly', (store) => [store.get(keyName)]);
  return key as CryptoKey;
}
