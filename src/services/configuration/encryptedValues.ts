import type { JsonMap } from '../../records/kinds';

const mark = 'encrypted_';

/** Opens the values of a section that come encrypted. One that can't be opened is empty, and costs no other. */
export async function openSection(section: JsonMap, passphrase: string): Promise<JsonMap> {
  const isEncrypted = (key: string) => key.startsWith(mark);
  if (!Object.keys(section).some(isEncrypted)) return section;
  const key = await sectionKey(passphrase, 'decrypt').catch(() => undefined);
  const entries = Object.entries(section).map(async ([name, value]) =>
    isEncrypted(name) ? [name.slice(mark.length), key ? await decrypt(value, key).catch(() => '') : ''] : [name, value],
  );
  return Object.fromEntries(await Promise.all(entries));
}

export interface SectionKey {
  readonly key: CryptoKey;
  readonly algorithm: AesCtrParams;
}

/** The backend makes the same key of the same passphrase. */
export async function sectionKey(passphrase: string, use: 'encrypt' | 'decrypt'): Promise<SectionKey> {
  const both = passphrase + [...passphrase].reverse().join('');
  const text = btoa(String.fromCharCode(...new TextEncoder().encode(both)));
  const start = [...text].reverse().slice(0, 16).join('');
  if (text.length < 32) throw new Error('The passphrase for configuration sections is too short.');
  const bytes = (part: string) => new TextEncoder().encode(part);
  return {
    key: await crypto.subtle.importKey('raw', bytes(text.slice(0, 32)), 'AES-CTR', false, [use]),
    algorithm: { name: 'AES-CTR', counter: bytes(start), length: 128 },
  };
}

async function decrypt(value: unknown, { key, algorithm }: SectionKey): Promise<string> {
  const encrypted = Uint8Array.from(atob(String(value)), (character) => character.charCodeAt(0));
  const padded = new Uint8Array(await crypto.subtle.decrypt(algorithm, key, encrypted));
  return new TextDecoder('utf-8', { fatal: true }).decode(withoutPadding(padded));
}

/** The text was filled up to whole blocks with bytes that each say how many they are. */
function withoutPadding(padded: Uint8Array): Uint8Array {
  const count = padded.at(-1) ?? 0;
  const end = padded.length - count;
  const isPadding = count > 0 && count <= 16 && end >= 0 && padded.subarray(end).every((byte) => byte === count);
  if (!isPadding) throw new Error('The value was encrypted with another passphrase.');
  return padded.subarray(0, end);
}
