import { isRecent } from './isRecent';
import { sha256 } from './sha256';

/** Caches responses of the backend, each for a limited time. */
export interface FileCache {
  read(key: string): Promise<string | undefined>;
  /**
   * Stores a text, unless the cache was cleared after `requestedAt` (milliseconds since 1970): the response may then be
   * outdated.
   */
  write(key: string, text: string, lifetimeSeconds: number, requestedAt?: number): Promise<void>;
  /** Deletes all texts, or only those that were stored before a time (milliseconds since 1970). */
  clear(writtenBefore?: number): Promise<void>;
}

const cacheName = 'file_cache';
const maxFiles = 150;
const maxLifetimeSeconds = 30 * 24 * 60 * 60;
/** Response headers that store the time of writing (milliseconds since 1970) and the lifetime (seconds). */
const writtenHeader = 'written-at';
const lifetimeHeader = 'lifetime';

export const browserFileCache: FileCache = {
  async read(key) {
    const path = await filePathFor(key);
    const files = await listFiles();
    const writtenAt = files.get(path);
    if (writtenAt === undefined) return undefined;
    // Moves the file to the end of the list, because it was used last.
    files.delete(path);
    files.set(path, writtenAt);
    const cache = await caches.open(cacheName);
    const file = await cache.match(path);
    const numberIn = (header: string) => Number(file?.headers.get(header));
    if (isRecent(numberIn(writtenHeader), numberIn(lifetimeHeader) * 1000)) return file?.text();
    files.delete(path);
    await cache.delete(path);
    return undefined;
  },

  async write(key, text, lifetimeSeconds, requestedAt = Date.now()) {
    if (isRecent(clearedAt, Date.now() - requestedAt)) return;
    const writtenAt = Date.now();
    const path = await filePathFor(key);
    const files = await listFiles();
    files.delete(path);
    // Before the first `await`, so that a `clear` in the meantime also deletes this file.
    files.set(path, writtenAt);
    const cache = await caches.open(cacheName);
    const lifetime = Math.min(lifetimeSeconds, maxLifetimeSeconds);
    const headers = { [writtenHeader]: String(writtenAt), [lifetimeHeader]: String(lifetime) };
    await cache.put(path, new Response(text, { headers }));
    const leastUsed = [...files.keys()].slice(0, -maxFiles);
    for (const file of leastUsed) files.delete(file);
    await Promise.all(leastUsed.map((file) => cache.delete(file)));
  },

  async clear(since) {
    clearedAt = Math.max(clearedAt, since ?? Date.now());
    const files = since === undefined ? new Map() : await listFiles();
    const older = [...files.keys()].filter((path) => !isRecent(files.get(path), Date.now() - Number(since)));
    if (older.length === files.size) {
      await caches.delete(cacheName);
      filePaths = undefined;
      return;
    }
    const cache = await caches.open(cacheName);
    for (const file of older) files.delete(file);
    await Promise.all(older.map((file) => cache.delete(file)));
  },
};

let clearedAt = 0;
let filePaths: Promise<Map<string, number>> | undefined;

/**
 * Returns the paths of all cached files with their times of writing, least recently used first. The list is kept in
 * memory, because looking for each file on the disk would delay every tap.
 */
function listFiles(): Promise<Map<string, number>> {
  filePaths ??= caches
    .open(cacheName)
    .then((cache) => cache.keys())
    .then((files) => new Map(files.map(({ url }) => [new URL(url).pathname, 0])));
  filePaths.catch(() => {
    filePaths = undefined;
  });
  return filePaths;
}

export function memoryFileCache(): FileCache {
  const files = new Map<string, { readonly text: string; readonly writtenAt: number; readonly seconds: number }>();
  let emptiedAt = 0;
  return {
    async read(key) {
      const file = files.get(key);
      return file && isRecent(file.writtenAt, file.seconds * 1000) ? file.text : undefined;
    },
    async write(key, text, seconds, requestedAt = Date.now()) {
      if (isRecent(emptiedAt, Date.now() - requestedAt)) return;
      files.set(key, { text, writtenAt: Date.now(), seconds });
    },
    async clear(since = Number.POSITIVE_INFINITY) {
      emptiedAt = Math.min(since, Date.now());
      for (const [key, { writtenAt }] of files) if (!isRecent(writtenAt, Date.now() - since)) files.delete(key);
    },
  };
}

/** Returns a path with a hash of the key, because keys can contain what the shopper has entered. */
async function filePathFor(key: string): Promise<string> {
  return `/${cacheName}/${await sha256(key)}`;
}
