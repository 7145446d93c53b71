/*
 * Runs the stores for settings, documents, secrets and cached texts against the browser's real
 * storage. Several tests write through one store object and read through another, which shows what
 * outlasts the object. Spies on browser functions, or storage filled to the brim, simulate
 * failures, after which the data must still be readable from a fallback. A simulated date makes
 * cached texts expire without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonMap } from '../records/codecs';
import { openDocumentDatabase } from './documentStores';
import { browserFileCache as cache, memoryFileCache } from './fileCache';
import { browserKeyValueStore, tabKeyValueStore } from './keyValueStore';
import { createEncryptedOrMemoryStore } from './secretStore';

// Documents and secrets aren't reset here. Tests that store them therefore begin with `replace` or
// remove what they wrote.
beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  await cache.deleteAllAndRefuseOlder();
});
afterEach(() => void vi.restoreAllMocks());

test('settings are stored for the next start, and an empty one counts as undefined', () => {
  const store = browserKeyValueStore();
  store.write('poc_id', '7');
  store.write('city', undefined);
  expect(browserKeyValueStore().read('poc_id')).toBe('7');
  expect(store.read('city')).toBeUndefined();
  // A setting written as undefined keeps its key, although it reads like a missing one.
  expect(store.keys()).toEqual(expect.arrayContaining(['poc_id', 'city']));
  store.remove('poc_id');
  expect(store.read('poc_id')).toBeUndefined();
});

test('when the storage is full, settings last until the tab is closed, separate from the tab’s own data', () => {
  const store = browserKeyValueStore();
  store.write('poc_id', '7');
  fill(localStorage);
  // This must be longer than the few characters that `fill` leaves free, or it would still fit.
  const long = '8'.repeat(100);
  store.write('poc_id', long);
  // Simulates the return from the sign-in server's page.
  const next = browserKeyValueStore();
  expect(next.read('poc_id')).toBe(long);
  expect(next.keys()).toContain('poc_id');
  expect(tabKeyValueStore().keys()).toEqual([]);
  // The old "7" has to go. Otherwise it would come back as the current value once the tab's data
  // is gone.
  expect(localStorage.getItem('poc_id')).toBeNull();

  fill(sessionStorage);
  next.write('city', long);
  expect(next.read('city')).toBe(long);
  for (const key of ['poc_id', 'city']) next.remove(key);
  expect([next.read('poc_id'), next.read('city')]).toEqual([undefined, undefined]);
});

test('documents are found by key, listed in order, and replaced all at once or not at all', async () => {
  const { routes, themes } = openDocumentDatabase();
  // Opens the database anew for each reading, so the expectations don't depend on the object that
  // wrote.
  const paths = async () => (await openDocumentDatabase().routes.getAll()).map(({ path }) => path);
  const documents = (...keys: string[]) => new Map(keys.map((path) => [path, { path, isPrivate: true }]));
  await routes.replace(documents('/b', '/a'));
  // Unlike `replace`, `put` keeps the other documents: "/b" stays, "/a" is overwritten and "/c" is
  // added.
  await routes.put(documents('/c', '/a'));
  expect(await paths()).toEqual(['/a', '/b', '/c']);
  expect(await routes.get('/b')).toEqual({ path: '/b', isPrivate: true });
  expect(await routes.get('/b/')).toBeUndefined();
  expect(await themes.getAll()).toEqual([]);

  // IndexedDB can't store functions, so "/e" fails after the valid "/d". A replacement that isn't
  // undone as a whole would lose the old documents or leave "/d" behind.
  const notStorable = new Map<string, JsonMap>([...documents('/d'), ['/e', { run: () => {} }]]);
  await expect(routes.replace(notStorable)).rejects.toThrow();
  expect(await paths()).toEqual(['/a', '/b', '/c']);
  await routes.replace(new Map());
  expect(await paths()).toEqual([]);
  expect(await routes.get('/b')).toBeUndefined();
});

test.each<[string, typeof indexedDB.open]>([
  [
    'may not store anything',
    () => {
      throw new DOMException('Denied', 'SecurityError');
    },
  ],
  ['gets no response from the database', () => ({}) as IDBOpenDBRequest],
])('an app that %s has its documents in memory', async (_, open) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.spyOn(indexedDB, 'open').mockImplementation(open);
  const { routes, themes } = openDocumentDatabase();
  // Lets the time limit pass at once. The real timers return before the first `await`.
  vi.runAllTimers();
  vi.useRealTimers();
  await routes.put(new Map([['/a', { path: '/a' }]]));
  expect([await routes.getAll(), await themes.getAll()]).toEqual([[{ path: '/a' }], []]);
});

test('when the storage is full, new documents stay in memory, together with the stored ones', async () => {
  const { routes } = openDocumentDatabase();
  const paths = async () => (await routes.getAll()).map(({ path }) => path);
  const document = (path: string) => new Map([[path, { path }]]);
  await routes.replace(document('/b'));
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  // Both writes fail at the same time, and neither may discard what the other has put into memory.
  await Promise.all([routes.put(document('/a')), routes.put(document('/c'))]);
  expect(await paths()).toEqual(['/a', '/b', '/c']);
  expect(await routes.get('/a')).toEqual({ path: '/a' });
  // A replacement in memory must also hide "/b", which was stored before the storage was full.
  await routes.replace(document('/d'));
  expect(await paths()).toEqual(['/d']);
  full.mockRestore();
  await routes.put(document('/e'));
  expect(await paths()).toEqual(['/d', '/e']);
});

test('secrets are stored encrypted for the next start, and shared by two tabs', async () => {
  const [one, other] = [createEncryptedOrMemoryStore(), createEncryptedOrMemoryStore()];
  // Both stores open the database at the same time. If each ended up with an encryption key of its
  // own, the next store couldn't read the texts of both.
  await Promise.all([one.write({ token: 'abc-secret', token_type: 'jwt' }), other.write({ token_id: 'id-secret' })]);
  const next = createEncryptedOrMemoryStore();
  const keys = ['token', 'token_type', 'token_id', 'refresh_token'];
  // `toEqual` ignores undefined properties, so `refresh_token` may be undefined or absent.
  expect(await next.read(keys)).toEqual({ token: 'abc-secret', token_type: 'jwt', token_id: 'id-secret' });

  // The first entry is the encryption key, followed by one entry for each of the three texts.
  const [key, ...texts] = await everythingIn('orvanta.secrets');
  expect(texts).toHaveLength(3);
  // `TextDecoder` replaces invalid bytes instead of throwing, so any unencrypted text would show
  // up in the result.
  const bytes = texts.map((text) => new TextDecoder().decode((text as { content: ArrayBuffer }).content));
  expect(bytes.filter((content) => /secret|jwt/.test(content))).toEqual([]);
  // The export fails because the key was created as not extractable: scripts can use it but not
  // read its bytes.
  await expect(crypto.subtle.exportKey('raw', key as CryptoKey)).rejects.toThrow();

  await one.remove(keys);
  expect(await next.read(keys)).toEqual({});
  // Only the encryption key is left.
  expect(await everythingIn('orvanta.secrets')).toHaveLength(1);
});

test('without encryption, secrets stay in memory and are not stored', async () => {
  vi.spyOn(crypto, 'subtle', 'get').mockReturnValue(undefined as unknown as SubtleCrypto);
  const store = createEncryptedOrMemoryStore();
  await store.write({ token: 'abc-secret' });
  expect(await store.read(['token'])).toEqual({ token: 'abc-secret' });
  // Each call creates its own memory store, so the second one finds nothing.
  expect(await createEncryptedOrMemoryStore().read(['token'])).toEqual({});
});

test('when the storage is full, new secrets stay in memory', async () => {
  const store = createEncryptedOrMemoryStore();
  await store.write({ token: 'old', token_type: 'jwt' });
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  await store.write({ token: 'new' });
  full.mockRestore();
  // "old" is still in the database, so the newer text in memory must take precedence, while
  // `token_type` still comes from the database.
  expect(await store.read(['token', 'token_type'])).toEqual({ token: 'new', token_type: 'jwt' });
  // Now the storage works again, and the "new" left in memory must not hide this text.
  await store.write({ token: 'newer' });
  expect(await store.read(['token'])).toEqual({ token: 'newer' });
  await store.remove(['token', 'token_type']);
  expect(await store.read(['token'])).toEqual({});
});

test('cached texts expire, and those that were not used for the longest time are removed when there are too many', async () => {
  await cache.write('a{b: 🛒}', 'first', 60);
  expect(await cache.readUnlessExpired('a{b: 🛒}')).toBe('first');
  const now = Date.now();
  // One second past the lifetime of 60 seconds. The clock then stands still during the loop below,
  // so `Date.now` can't tell the order of use.
  vi.spyOn(Date, 'now').mockReturnValue(now + 61_000);
  expect(await cache.readUnlessExpired('a{b: 🛒}')).toBeUndefined();

  for (let file = 0; file < 151; file++) {
    await cache.write(`file ${file}`, 'text', 60);
    if (file === 100) await cache.write('file 0', 'again', 60);
    if (file === 120) await cache.readUnlessExpired('file 1');
  }
  // `readUnlessExpired` is passed without its object, so it must work without `this`. Of the 151
  // files, "file 2" has to go: "file 0" was written again and "file 1" was read later.
  const left = await Promise.all(['file 0', 'file 1', 'file 2', 'file 3'].map(cache.readUnlessExpired));
  expect(left).toEqual(['again', 'text', undefined, 'text']);
  vi.spyOn(Date, 'now').mockReturnValue(now + 61_001);
  await cache.write('new', 'text', 60);
  // The limit is inclusive: "file 0", written at exactly this time, is deleted, but "new", written
  // a millisecond later, stays.
  await cache.deleteAndRefuseOlderThan(now + 61_000);
  expect([await cache.readUnlessExpired('file 0'), await cache.readUnlessExpired('new')]).toEqual([undefined, 'text']);
  await cache.deleteAllAndRefuseOlder();
  // The last argument dates the text before the deletion, so it is refused although it is written
  // afterwards.
  await cache.write('late', 'text', 60, now);
  expect([await cache.readUnlessExpired('new'), await cache.readUnlessExpired('late')]).toEqual([undefined, undefined]);
});

test('a text isn’t cached if all texts are deleted while it is being written', async () => {
  // Not awaited, so that the deletion overtakes the writing. The date one millisecond back makes
  // the text older than the deletion even if both happen within the same millisecond.
  const writing = cache.write('cart', 'Ana’s cart', 60, Date.now() - 1);
  await cache.deleteAllAndRefuseOlder();
  await writing;
  expect(await cache.readUnlessExpired('cart')).toBeUndefined();
});

test.each([
  ['on the disk', cache],
  ['in memory', memoryFileCache()],
])('texts that were cached %s with a date in the future are ignored', async (_, files) => {
  const now = Date.now();
  // The clock is a day fast, then is set right. Judged by its expiry alone, "old" would stay valid
  // for a day and a minute.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + 86_400_000);
  await files.deleteAllAndRefuseOlder();
  await files.write('prices', 'old', 60);
  clock.mockReturnValue(now);
  expect(await files.readUnlessExpired('prices')).toBeUndefined();
  // The deletion above was also dated a day ahead, and must not cause this text to be refused.
  await files.write('prices', 'new', 60);
  expect(await files.readUnlessExpired('prices')).toBe('new');
});

/** Fills the storage until only a few characters fit. */
function fill(storage: Storage): void {
  // Each size that fits is stored under a key of its own. With room for 5 million characters, 8
  // million fail, 4 million fit, 2 million fail, and so on down to 1. `repeat` drops the fractions
  // that halving produces.
  for (let size = 8_000_000; size >= 1; size /= 2) {
    try {
      storage.setItem(`filler ${size}`, 'x'.repeat(size));
    } catch {
      // The text is too long. Half of it may fit.
    }
  }
}

function everythingIn(database: string): Promise<readonly unknown[]> {
  return new Promise((resolve) => {
    const opening = indexedDB.open(database);
    opening.onsuccess = () => {
      const store = opening.result.transaction('secrets').objectStore('secrets');
      store.getAll().onsuccess = ({ target }) => {
        // An open connection would block a later upgrade or deletion of the database.
        opening.result.close();
        resolve((target as IDBRequest<unknown[]>).result);
      };
    };
  });
}
