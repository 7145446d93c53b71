import { digestOf } from './digest';

/** Texts that the app can fetch again, each kept for a time of its own. */
export interface FileCache {
  read(key: string): Promise<string | undefined>;
  write(key: string, text: string, seconds: number): Promise<void>;
  clear(): Promise<void>;
}

const cacheName = 'file_cache';
const mostFiles = 150;
const longestSeconds = 30 * 24 * 60 * 60;

export const browserFileCache: FileCache = {
  async read(key) {
    const address = await fileAddress(key);
    const files = await kept();
    if (!files.delete(address)) return undefined;
    files.add(address);
    const cache = await caches.open(cacheName);
    const file = await cache.match(address);
    if (Number(file?.headers.get('valid-until')) > Date.now()) return file?.text();
    files.delete(address);
    await cache.delete(address);
    return undefined;
  },

  async write(key, text, seconds) {
    const cache = await caches.open(cacheName);
    const validUntil = Date.now() + Math.min(seconds, longestSeconds) * 1000;
    const address = await fileAddress(key);
    await cache.put(address, new Response(text, { headers: { 'valid-until': String(validUntil) } }));
    const files = await kept();
    files.delete(address);
    files.add(address);
    const leastUsed = [...files].slice(0, -mostFiles);
    for (const file of leastUsed) files.delete(file);
    await Promise.all(leastUsed.map((file) => cache.delete(file)));
  },

  async clear() {
    await caches.delete(cacheName);
    addresses = undefined;
  },
};

let addresses: Promise<Set<string>> | undefined;

/** Where files may lie, those that were used last at the end. Few answers are kept, and to look for each on the disk would hold up every tap. */
function kept(): Promise<Set<string>> {
  addresses ??= caches
    .open(cacheName)
    .then((cache) => cache.keys())
    .then((files) => new Set(files.map(({ url }) => new URL(url).pathname)));
  addresses.catch(() => {
    addresses = undefined;
  });
  return addresses;
}

export function memoryFileCache(): FileCache {
  const files = new Map<string, { readonly text: string; readonly validUntil: number }>();
  return {
    async read(key) {
      const file = files.get(key);
      return file && file.validUntil > Date.now() ? file.text : undefined;
    },
    async write(key, text, seconds) {
      files.set(key, { text, validUntil: Date.now() + seconds * 1000 });
    },
    async clear() {
      files.clear();
    },
  };
}

/** Keys hold what people have entered. That is not to be found on the disk, only its hash. */
async function fileAddress(key: string): Promise<string> {
  return `/${cacheName}/${await digestOf(key)}`;
}
