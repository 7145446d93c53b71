import { isRecent } from './isRecent';
import { sha256 } from './sha256';

/** Caches responses of the backend, each for a limited time. */
export interface FileCache {
  /** Returns a text, which then counts as recently used. Returns undefined if the text is missing or has expired. */
  readUnlessExpired(key: string): Promise<string | undefined>;
  /**
   * Stores the text of a response that was requested at `requestedAt` (milliseconds since 1970). Does nothing if texts
   * were deleted after that time, because the response may be outdated or belong to another shopper.
   */
  write(key: string, text: string, lifetimeSeconds: number, requestedAt?: number): Promise<void>;
  /** Deletes all texts. A response that was requested before the deletion isn't stored when it arrives. */
  deleteAllAndRefuseOlder(): Promise<void>;
  /**
   * Deletes the texts that were stored before `time` (milliseconds since 1970). A response that was requested before
   * `time` isn't stored when it arrives.
   */
  deleteAndRefuseOlderThan(time: number): Promise<void>;
}

const cacheName = 'file_cache';
const maxFiles = 150;
const maxLifetimeSeconds = 30 * 24 * 60 * 60;
/** Headers of the cached responses: the time of writing (milliseconds since 1970) and the lifetime (seconds). */
const writtenHeader = 'written-at';
const lifetimeHeader = 'lifetime';

/** When each file was written (milliseconds since 1970), by path. The least recently used file comes first. */
type FileList = Map<string, number>;

export const browserFileCache: FileCache = {
  async readUnlessExpired(key) {
    const path = await createHashedFilePath(key);
    const files = await listFiles();
    const writtenAt = files.get(path);
    if (writtenAt === undefined) return undefined;
    addAsMostRecentlyUsed(path, writtenAt, files);
    const file = await (await caches.open(cacheName)).match(path);
    if (file && !hasExpired(file)) return file.text();
    await deleteFiles([path], files);
    return undefined;
  },

  async write(key, text, lifetimeSeconds, requestedAt = Date.now()) {
    const path = await createHashedFilePath(key);
    const files = await listFiles();
    const cache = await caches.open(cacheName);
    // Checked only now, because the shopper may have signed out during the steps above.
    if (isOlderThanDeletion(requestedAt, deletedUntil)) return;
    const writtenAt = Date.now();
    addAsMostRecentlyUsed(path, writtenAt, files);
    const lifetime = Math.min(lifetimeSeconds, maxLifetimeSeconds);
    const headers = { [writtenHeader]: String(writtenAt), [lifetimeHeader]: String(lifetime) };
    await cache.put(path, new Response(text, { headers }));
    const leastRecentlyUsed = [...files.keys()].slice(0, -maxFiles);
    await deleteFiles(leastRecentlyUsed, files);
  },

  async deleteAllAndRefuseOlder() {
    deletedUntil = Date.now();
    await caches.delete(cacheName);
    fileList = undefined;
  },

  async deleteAndRefuseOlderThan(time) {
    deletedUntil = Math.max(deletedUntil, time);
    const files = await listFiles();
    const paths = [...files.keys()].filter((path) => wasWrittenBefore(time, files.get(path) ?? 0));
    await deleteFiles(paths, files);
  },
};

/** A time in milliseconds since 1970. Responses that were requested before it are not stored. */
let deletedUntil = 0;
let fileList: Promise<FileList> | undefined;

/**
 * Lists all cached files. The list is kept in memory, because searching the disk for each file would delay every tap.
 * The time at which files from earlier runs of the app were written is unknown, so they get the time 0 and count as the
 * oldest.
 */
function listFiles(): Promise<FileList> {
  fileList ??= caches
    .open(cacheName)
    .then((cache) => cache.keys())
    .then((files) => new Map(files.map(({ url }) => [new URL(url).pathname, 0])));
  fileList.catch(() => {
    fileList = undefined;
  });
  return fileList;
}

function hasExpired({ headers }: Response): boolean {
  const writtenAt = Number(headers.get(writtenHeader));
  const lifetimeSeconds = Number(headers.get(lifetimeHeader));
  return !isRecent(writtenAt, lifetimeSeconds * 1000);
}

function addAsMostRecentlyUsed(path: string, writtenAt: number, files: FileList): void {
  // A `Map` keeps the position of a key that it already has. So the file is removed first, and then added at the end.
  files.delete(path);
  files.set(path, writtenAt);
}

async function deleteFiles(paths: readonly string[], files: FileList): Promise<void> {
  for (const path of paths) files.delete(path);
  const cache = await caches.open(cacheName);
  await Promise.all(paths.map((path) => cache.delete(path)));
}

/** Stores texts until the app is closed, for browsers without a file cache and for tests. */
export function memoryFileCache(): FileCache {
  const files = new Map<string, { readonly text: string; readonly writtenAt: number; readonly seconds: number }>();
  let deletedUntil = 0;
  return {
    async readUnlessExpired(key) {
      const file = files.get(key);
      return file && isRecent(file.writtenAt, file.seconds * 1000) ? file.text : undefined;
    },
    async write(key, text, seconds, requestedAt = Date.now()) {
      // The shopper may have signed out since the request.
      if (isOlderThanDeletion(requestedAt, deletedUntil)) return;
      files.set(key, { text, writtenAt: Date.now(), seconds });
    },
    async deleteAllAndRefuseOlder() {
      deletedUntil = Date.now();
      files.clear();
    },
    async deleteAndRefuseOlderThan(time) {
      deletedUntil = Math.max(deletedUntil, time);
      for (const [key, { writtenAt }] of files) if (wasWrittenBefore(time, writtenAt)) files.delete(key);
    },
  };
}

/**
 * Whether a response was requested before the latest deletion. A deletion time in the future is ignored, because the
 * phone's clock was wrong during that deletion.
 */
function isOlderThanDeletion(requestedAt: number, deletedUntil: number): boolean {
  return requestedAt < deletedUntil && deletedUntil <= Date.now();
}

/**
 * Whether a text was written before `time`. Also true if `writtenAt` is in the future, because the phone's clock was
 * wrong when the text was written.
 */
function wasWrittenBefore(time: number, writtenAt: number): boolean {
  return writtenAt <= time || writtenAt > Date.now();
}

/** Returns a path with a hash of the key, because keys can contain what the shopper has entered. */
async function createHashedFilePath(key: string): Promise<string> {
  return `/${cacheName}/${await sha256(key)}`;
}
