import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonMap } from '../records/kinds';
import { browserDocumentStores } from './documentStores';
import { browserFileCache as cache } from './fileCache';
import { browserKeyValueStore } from './keyValueStore';

beforeEach(async () => {
  localStorage.clear();
  await cache.clear();
});
afterEach(() => void vi.restoreAllMocks());

test('settings are there at the next start; an empty one is none, and a full storage harms nobody', () => {
  const store = browserKeyValueStore();
  store.write('poc_id', '7');
  store.write('city', undefined);
  expect(browserKeyValueStore().read('poc_id')).toBe('7');
  expect(store.read('city')).toBeUndefined();
  expect(store.keys()).toEqual(expect.arrayContaining(['poc_id', 'city']));
  store.write('poc_id', 'x'.repeat(20_000_000));
  expect(store.read('poc_id')).toBe('7');
  store.remove('poc_id');
  expect(store.read('poc_id')).toBeUndefined();
});

test('documents are found by their keys, sorted, and replaced in one step', async () => {
  const { routes, themes } = browserDocumentStores();
  const paths = async () => (await browserDocumentStores().routes.all()).map(({ path }) => path);
  const documents = (...keys: string[]) => new Map(keys.map((path) => [path, { path, isPrivate: true }]));
  await routes.replace(documents('/b', '/a'));
  await routes.put(documents('/c', '/a'));
  expect(await paths()).toEqual(['/a', '/b', '/c']);
  expect(await routes.get('/b')).toEqual({ path: '/b', isPrivate: true });
  expect(await routes.get('/b/')).toBeUndefined();
  expect(await themes.all()).toEqual([]);

  const notStorable = new Map<string, JsonMap>([...documents('/d'), ['/e', { run: () => {} }]]);
  await expect(routes.replace(notStorable)).rejects.toThrow();
  expect(await paths()).toEqual(['/a', '/b', '/c']);
  await routes.replace(new Map());
  expect(await paths()).toEqual([]);
  expect(await routes.get('/b')).toBeUndefined();
});

test('an app that may not store anything keeps its documents until it is closed', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Denied', 'SecurityError');
  });
  const { routes, themes } = browserDocumentStores();
  await routes.put(new Map([['/a', { path: '/a' }]]));
  expect([await routes.all(), await themes.all()]).toEqual([[{ path: '/a' }], []]);
});

test('cached texts end with their time, and the oldest make room', async () => {
  await cache.write('a{b: 🛒}', 'first', 60);
  expect(await cache.read('a{b: 🛒}')).toBe('first');
  const now = Date.now();
  vi.spyOn(Date, 'now').mockReturnValue(now + 61_000);
  expect(await cache.read('a{b: 🛒}')).toBeUndefined();

  for (let file = 0; file < 151; file++) {
    await cache.write(`file ${file}`, 'text', 60);
    if (file === 100) await cache.write('file 0', 'again', 60);
  }
  expect(await Promise.all(['file 0', 'file 1', 'file 2'].map(cache.read))).toEqual(['again', undefined, 'text']);
  await cache.clear();
  expect(await cache.read('file 0')).toBeUndefined();
});
