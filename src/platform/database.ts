import { timeLimits } from './timeLimits';

/** Stores values by key. Each call is a transaction: if it fails, nothing has changed. */
export interface Table {
  get(keys: readonly string[]): Promise<readonly unknown[]>;
  /** Returns all values, sorted by their keys. */
  getAll(): Promise<readonly unknown[]>;
  put(values: Values): Promise<void>;
  /** Deletes all values, and stores these. */
  replace(values: Values): Promise<void>;
  /**
   * Rejects if the values can't be deleted. The caller must know, because the values would be back at the next start.
   */
  remove(keys: readonly string[]): Promise<void>;
}
type Values = ReadonlyMap<string, unknown>;

/**
 * Opens an IndexedDB database when it is first used, and again after the browser has closed it. If the browser can't
 * store a value, the table stays in memory until the app is closed.
 */
export function browserDatabase(name: string, tables: readonly string[]) {
  let opening: Promise<IDBDatabase> | undefined;
  const open = () => {
    opening ??= openDatabase(name, tables, () => {
      opening = undefined;
    });
    return opening;
  };
  return { open, table: (tableName: string) => createTable(tableName, open) };
}

/**
 * Fails if the user has blocked storage, or if the browser doesn't support it. `onClose` is called when the database
 * has to be opened again.
 */
function openDatabase(name: string, tables: readonly string[], onClose: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => {
      for (const table of tables) request.result.createObjectStore(table);
    };
    request.onsuccess = () => {
      const database = request.result;
      database.onclose = onClose;
      // Otherwise a newer version of the app in another tab could not open the database.
      database.onversionchange = () => {
        database.close();
        onClose();
      };
      resolve(database);
    };
    request.onerror = () => {
      onClose();
      reject(request.error);
    };
    // A browser with damaged storage never answers; the app then falls back to memory. Count one second at a time: a
    // single long timer would expire as soon as the phone wakes up, before the database had a chance to open.
    const countDown = (remainingMs: number) => {
      if (remainingMs > 0) setTimeout(() => countDown(remainingMs - 1000), 1000);
      else reject(new Error('Opening the database takes too long.'));
    };
    countDown(timeLimits.database);
  });
}

/** Runs requests in one transaction, and returns their results. */
function runTransaction(
  database: IDBDatabase,
  table: string,
  mode: IDBTransactionMode,
  createRequests: (store: IDBObjectStore) => readonly IDBRequest[],
): Promise<readonly unknown[]> {
  const transaction = database.transaction(table, mode);
  return new Promise((resolve, reject) => {
    let requests: readonly IDBRequest[] = [];
    transaction.oncomplete = () => resolve(requests.map(({ result }) => result));
    transaction.onabort = () => reject(transaction.error);
    try {
      requests = createRequests(transaction.objectStore(table));
    } catch (error) {
      // Without `abort`, the browser would store the values before the one that failed.
      reject(error);
      transaction.abort();
    }
  });
}

function createTable(name: string, open: () => Promise<IDBDatabase>): Table {
  /** A copy of the whole table in memory. It is used as soon as a value could not be stored in the database. */
  let memory: Values | undefined;

  const run = async (mode: IDBTransactionMode, createRequests: (store: IDBObjectStore) => readonly IDBRequest[]) =>
    runTransaction(await open(), name, mode, createRequests);

  async function readWholeTable(): Promise<Values> {
    const [keys, values] = await run('readonly', (store) => [store.getAllKeys(), store.getAll()]);
    return new Map((keys as string[]).map((key, index) => [key, (values as unknown[])[index]]));
  }

  /** Returns the table in memory, or undefined if everything is stored in the database. */
  async function findTableInMemory(): Promise<Values | undefined> {
    const isOpen = await open().then(
      () => true,
      () => false,
    );
    if (!isOpen) memory ??= new Map();
    return memory;
  }

  async function write(values: Values, replacesAll: boolean): Promise<void> {
    const storing = run('readwrite', (store) => {
      if (replacesAll) store.clear();
      return [...values].map(([key, value]) => store.put(value, key));
    });
    const isStored = await storing.then(
      () => true,
      () => false,
    );
    if (isStored && !memory) return;
    const storedValues = memory ?? (await readWholeTable().catch(() => new Map()));
    // Another call may have put the table into memory in the meantime.
    const previous = replacesAll ? [] : (memory ?? storedValues);
    // Like IndexedDB, `structuredClone` throws for values that can't be stored, such as functions.
    memory = new Map([...previous, ...structuredClone(values)]);
  }

  return {
    async get(keys) {
      const values = await findTableInMemory();
      return values
        ? keys.map((key) => values.get(key))
        : run('readonly', (store) => keys.map((key) => store.get(key)));
    },
    async getAll() {
      const values = await findTableInMemory();
      if (values) return [...values].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, value]) => value);
      const [all] = await run('readonly', (store) => [store.getAll()]);
      return all as unknown[];
    },
    put: (values) => write(values, false),
    replace: (values) => write(values, true),
    async remove(keys) {
      if (await findTableInMemory()) memory = new Map([...(memory ?? [])].filter(([key]) => !keys.includes(key)));
      await run('readwrite', (store) => keys.map((key) => store.delete(key)));
    },
  };
}
