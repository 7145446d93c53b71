import type { JsonMap } from '../records/codecs';
import { createLazilyOpenedDatabase, type Table } from './database';

/** Stores JSON documents by key. Each call is a transaction: if it fails, nothing has changed. */
export interface DocumentStore {
  get(key: string): Promise<JsonMap | undefined>;
  /** Returns all documents, sorted by their keys. */
  getAll(): Promise<readonly JsonMap[]>;
  put(documents: ReadonlyMap<string, JsonMap>): Promise<void>;
  /** Replaces all stored documents with the given ones. */
  replace(documents: ReadonlyMap<string, JsonMap>): Promise<void>;
  /** Calls `listener` after every change. Returns a function that unsubscribes. */
  subscribe(listener: () => void): () => void;
}
type Disk = Omit<DocumentStore, 'subscribe'>;

const storeNames = {
  /** The routes of the configuration, by path. */
  routes: 'screen_info_database',
  skeletons: 'skeleton_database',
  themes: 'trelliq_themes_database',
  templates: 'galvor_payload_template_database',
};
export type DocumentStores = Readonly<Record<keyof typeof storeNames, DocumentStore>>;

/** Stores documents in the browser's database, or only in memory if the database can't be used. */
export function openDocumentDatabase(): DocumentStores {
  const { open, table } = createLazilyOpenedDatabase('orvanta.db', Object.values(storeNames));
  // Opens the database early, while the app requests its first documents. If this fails, the tables stay in memory.
  open().catch(() => {});
  return createEachStore((kind) => withMemoryCache(createDocumentTable(table(storeNames[kind]))));
}

function createDocumentTable({ get, getAll, put, replace }: Table): Disk {
  return {
    get: async (key) => (await get([key]))[0] as JsonMap | undefined,
    getAll: async () => (await getAll()) as readonly JsonMap[],
    async put(documents) {
      if (documents.size > 0) await put(documents);
    },
    replace,
  };
}

/**
 * Caches documents in memory: pages need their routes at every tap, and a request that is sent while the app closes
 * can't wait for the disk.
 */
function withMemoryCache(disk: Disk): DocumentStore {
  const listeners = new Set<() => void>();
  const { get, getAll, reload } = createReadCache(disk);
  const handleChange = () => {
    reload();
    for (const listener of listeners) listener();
  };
  return {
    get,
    getAll,
    put: (documents) => disk.put(documents).finally(handleChange),
    replace: (documents) => disk.replace(documents).finally(handleChange),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** Reads each document from the disk only once, until `reload` is called. */
function createReadCache(disk: Pick<Disk, 'get' | 'getAll'>) {
  const documents = new Map<string, Promise<JsonMap | undefined>>();
  let list: Promise<readonly JsonMap[]> | undefined;
  const clear = () => {
    documents.clear();
    list = undefined;
  };
  const get = (key: string) => {
    const document = documents.get(key) ?? disk.get(key);
    documents.set(key, document);
    document.catch(clear);
    return document;
  };
  const getAll = () => {
    list ??= disk.getAll();
    list.catch(clear);
    return list;
  };
  /** Reloads everything that was in the cache, so that the next request doesn't have to wait for the disk. */
  const reload = () => {
    const keys = [...documents.keys()];
    const hadList = list !== undefined;
    clear();
    for (const key of keys) void get(key);
    if (hadList) void getAll();
  };
  return { get, getAll, reload };
}

/**
 * Document stores for tests, which keep everything in memory. Like the database stores, they cache documents and sort
 * them by key.
 */
export function memoryDocumentStores(): DocumentStores {
  return createEachStore(() => {
    let entries: ReadonlyMap<string, JsonMap> = new Map();
    return withMemoryCache({
      get: async (key) => entries.get(key),
      getAll: async () => [...entries].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, document]) => document),
      async put(documents) {
        entries = new Map([...entries, ...documents]);
      },
      async replace(documents) {
        entries = new Map(documents);
      },
    });
  });
}

function createEachStore(open: (kind: keyof DocumentStores) => DocumentStore): DocumentStores {
  return { routes: open('routes'), skeletons: open('skeletons'), themes: open('themes'), templates: open('templates') };
}
