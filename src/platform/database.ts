import { timeLimits } from './timeLimits';

/** Stores values by key. Each call is a transaction: if it fails, nothing has changed. */
export interface Table {
  get(keys: readonly string[]): Promise<readonly unknown[]>;
  /** Returns all values, sorted by their keys. */
  getAll(): Promise<readonly unknown[]>;
  put(values: Values): Promise<void>;
  /** Deletes all values, and stores these. */
  replace(values: Values): Promise<void>;
  /** Fails if the values could not be deleted, because they would be back at the next start. */
  remove(keys: readonly string[]): Promise<void>;
}
type Values = ReadonlyMap<string, unknown>;

/**
 * Opens an IndexedDB database when it is first used, and again after the browser has closed it. If the browser can't
 * store a value, the table stays in memory until the app is closed.
 */
export function browserDatabase(name: string, tables: readonly string[]) {
  let opening: Promise<IDBDatabase> | undefined;
  const forget = () => {
    opening = undefined;
  };
  /** Fails if the user has blocked storage, or if the browser doesn't support it. */
  const open = () => {
    opening ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => {
        for (const table of tables) request.result.createObjectStore(table);
      };
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = forget;
        // Otherwise a newer version of the app in another tab could not open the database.
        database.onversionchange = () => {
          database.close();
          forget();
        };
        resolve(database);
      };
      request.onerror = () => {
        forget();
        reject(request.error);
      };
      // If its storage is damaged, the browser never answers. The app then uses memory instead. The timeout counts in
      // steps of one second, because timers pause while the phone sleeps or is busy.
      const wait = (left: number) => {
        if (left > 0) setTimeout(() => wait(left - 1000), 1000);
        else reject(new Error('Opening the database takes too long.'));
      };
      wait(timeLimits.database);
    });
    return opening;
  };

  async function run(
    table: string,
    mode: IDBTransactionMode,
    use: (store: IDBObjectStore) => readonly IDBRequest[],
  ): Promise<readonly unknown[]> {
    const transaction = (await open()).transaction(table, mode);
    return new Promise((resolve, reject) => {
      let requests: readonly IDBRequest[] = [];
      transaction.oncomplete = () => resolve(requests.map(({ result }) => result));
      transaction.onabort = () => reject(transaction.error);
      try {
        requests = use(transaction.objectStore(table));
      } catch (error) {
        // Without `abort`, the browser would store the values before the one that failed.
        reject(error);
        transaction.abort();
      }
    });
  }

  const table = (name: string): Table => {
    /** The whole table in memory, from the first value on that could not be stored. */
    let memory: Values | undefined;
    const stored = async (): Promise<Values> => {
      const [keys, values] = await run(name, 'readonly', (store) => [store.getAllKeys(), store.getAll()]);
      return new Map((keys as string[]).map((key, place) => [key, (values as unknown[])[place]]));
    };
    async function content(): Promise<Values | undefined> {
      const isOpen = await open().then(
        () => true,
        () => false,
      );
      if (!isOpen) memory ??= new Map();
      return memory;
    }
    async function write(values: Values, isWhole: boolean): Promise<void> {
      const storing = run(name, 'readwrite', (store) => {
        if (isWhole) store.clear();
        return [...values].map(([key, value]) => store.put(value, key));
      });
      const before = await storing.then(
        () => memory,
        async () => memory ?? (await stored().catch(() => new Map())),
      );
      // `structuredClone` throws for values that no browser can store, such as functions, as IndexedDB does.
      if (before) memory = new Map([...(isWhole ? [] : (memory ?? before)), ...structuredClone(values)]);
    }
    return {
      async get(keys) {
        const values = await content();
        return values
          ? keys.map((key) => values.get(key))
          : run(name, 'readonly', (store) => keys.map((key) => store.get(key)));
      },
      async getAll() {
        const values = await content();
        if (values) return [...values].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, value]) => value);
        const [all] = await run(name, 'readonly', (store) => [store.getAll()]);
        return all as unknown[];
      },
      put: (values) => write(values, false),
      replace: (values) => write(values, true),
      async remove(keys) {
        if (await content()) memory = new Map([...(memory ?? [])].filter(([key]) => !keys.includes(key)));
        await run(name, 'readwrite', (store) => keys.map((key) => store.delete(key)));
      },
    };
  };
  return { open, table };
}
