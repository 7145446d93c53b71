import type { JsonMap } from '../../records/codecs';

const encryptedPrefix = 'encrypted_';

/** Decrypts the encrypted values of a section. A value that can't be decrypted becomes an empty text. */
export async function decryptPrefixedEntriesAndStripPrefix(section: JsonMap, passphrase: string): Promise<JsonMap> {
  const isEncrypted = (key: string) => key.startsWith(encryptedPrefix);
  if (!Object.keys(section).some(isEncrypted)) return section;
  const decrypt = await createDecrypter(passphrase);
  const entries = Object.entries(section).map(async ([key, value]) =>
    isEncrypted(key) ? [key.slice(encryptedPrefix.length), await decrypt(value).catch(() => '')] : [key, value],
  );
  return Object.fromEntries(await Promise.all(entries));
}

/** Returns a function that decrypts a value (AES-CTR, in base64). It rejects if the value can't be decrypted. */
async function createDecrypter(passphrase: string): Promise<(value: unknown) => Promise<string>> {
  const { keyBytes, counter } = deriveKeyAndCounter(passphrase);
  // On pages without https, browsers have no `crypto.subtle`. There, no value can be decrypted, but the section's other
  // settings can still be used.
  const key = await crypto.subtle?.importKey('raw', keyBytes, 'AES-CTR', false, ['decrypt']);
  return async (value) => {
    const encrypted = Uint8Array.from(atob(String(value)), (character) => character.charCodeAt(0));
    const padded = await crypto.subtle.decrypt({ name: 'AES-CTR', counter, length: 128 }, key, encrypted);
    return new TextDecoder('utf-8', { fatal: true }).decode(removePadding(new Uint8Array(padded)));
  };
}

/** Derives the AES key and the initial counter from the passphrase, in the same way as the backend. */
function deriveKeyAndCounter(passphrase: string): Record<'keyBytes' | 'counter', Uint8Array<ArrayBuffer>> {
  const encode = (text: string) => new TextEncoder().encode(text);
  const reverse = (text: string) => [...text].reverse().join('');
  const base64 = btoa(String.fromCharCode(...encode(passphrase + reverse(passphrase))));
  if (base64.length < 32) throw new Error('VITE_SECTION_PASSPHRASE is too short. It needs at least 16 characters.');
  return { keyBytes: encode(base64.slice(0, 32)), counter: encode(reverse(base64).slice(0, 16)) };
}

/** Removes the padding (PKCS #7): each of the added bytes contains the number of added bytes. */
function removePadding(padded: Uint8Array): Uint8Array {
  const count = padded.at(-1) ?? 0;
  const end = padded.length - count;
  const isPadding = count > 0 && count <= 16 && end >= 0 && padded.subarray(end).every((byte) => byte === count);
  if (!isPadding)
    throw new Error("An encrypted setting can't be read. Encrypt it with the VITE_SECTION_PASSPHRASE of this build.");
  return padded.subarray(0, end);
}
