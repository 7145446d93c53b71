import { timeLimits } from './timeLimits';

/** Values by key. Each call is one step: it is done whole or not at all. */
export interface Table {
  get(keys: readonly string[]): Promise<readonly unknown[]>;
  /** All values, sorted by their keys. */
  getAll(): Promise<readonly unknown[]>;
  put(values: Values): Promise<void>;
  /** Puts these values in the place of all that were there. */
  replace(values: Values): Promise<void>;
  /** It fails when they are still there at the next start. */
  remove(keys: readonly string[]): Promise<void>;
}
type Values = ReadonlyMap<string, unknown>;

/**
 * Opens the database when it is first needed, and anew when the browser has closed it. What the phone has no room for, or
 * may not store, lasts until the app is closed.
 */
export function browserDatabase(name: string, tables: readonly string[]) {
  let opening: Promise<IDBDatabase> | undefined;
  const forget = () => {
    opening = undefined;
  };
  /** Fails where people forbid pages to store anything, and where the browser can't. */
  const open = () => {
    opening ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => {
        for (const table of tables) request.result.createObjectStore(table);
      };
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = forget;
        // A newer version of the app, in another tab, waits for this one to let go.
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
      // A browser whose storage has come to harm never answers. Then the app goes on without it until it is closed. Only
      // time in which an answer could be heard counts: a phone may sleep, or be busy.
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
        // The browser would keep what was written before something that can't be stored.
        reject(error);
        transaction.abort();
      }
    });
  }

  const table = (name: string): Table => {
    /** From the first change on that can't be stored, all of the table. */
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
      // It fails, as the browser does, for what nobody can store.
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
