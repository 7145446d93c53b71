import { timeLimits } from './timeLimits';

/** Stores values by key. Each call is a transaction: if it fails, nothing has changed. */
export interface Table {
  get(keys: readonly string[]): Promise<readonly unknown[]>;
  /** Returns all values, sorted by their keys. */
  getAll(): Promise<readonly unknown[]>;
  put(values: Values): Promise<void>;
  /** Deletes all stored values, and then stores the given ones. */
  replace(values: Values): Promise<void>;
  /**
   * Deletes values. Rejects if that fails, because the caller must know: the values would be back at the next start of
   * the app.
   */
  remove(keys: readonly string[]): Promise<void>;
}
type Values = ReadonlyMap<string, unknown>;

/**
 * Opens an IndexedDB database when it is first used, and again after an error or after the browser has closed the
 * database. If the browser can't store a value, the whole table stays in memory until the app is closed.
 */
export function createLazilyOpenedDatabase(name: string, tables: readonly string[]) {
  let opening: Promise<IDBDatabase> | undefined;
  const openAgainWhenUsed = () => {
    opening = undefined;
  };
  const open = () => {
    opening ??= openDatabase(name, tables, openAgainWhenUsed);
    return opening;
  };
  return { open, table: (tableName: string) => createTable(tableName, open) };
}

/**
 * Opens a database. Rejects if the user has blocked storage, or if the browser doesn't support it. Calls
 * `openAgainWhenUsed` after an error, and when the browser has closed the database.
 */
function openDatabase(name: string, tables: readonly string[], openAgainWhenUsed: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => {
      for (const table of tables) request.result.createObjectStore(table);
    };
    request.onsuccess = () => {
      closeWhenNewerVersionOpens(request.result, openAgainWhenUsed);
      resolve(request.result);
    };
    request.onerror = () => {
      openAgainWhenUsed();
      reject(request.error);
    };
    // A browser with damaged storage never answers. After the timeout, the app keeps its data in memory. The database
    // isn't opened a second time, because the app would have to wait for the timeout again.
    runAfterAwakeTime(timeLimits.database, () => reject(new Error('Opening the database takes too long.')));
  });
}

/**
 * Closes the database when a newer version of the app opens it in another tab. Otherwise the newer version would wait.
 */
function closeWhenNewerVersionOpens(database: IDBDatabase, onClose: () => void): void {
  database.onclose = onClose;
  database.onversionchange = () => {
    database.close();
    onClose();
  };
}

/**
 * Calls `run` when the phone has been awake for this time. The time is measured in steps of one second: a single long
 * timer would also count the time during which the phone was asleep.
 */
function runAfterAwakeTime(milliseconds: number, run: () => void): void {
  if (milliseconds <= 0) run();
  else setTimeout(() => runAfterAwakeTime(milliseconds - 1000, run), 1000);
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
  /** A copy of the whole table in memory. It replaces the database once a value couldn't be stored there. */
  let memory: Values | undefined;

  const run = async (mode: IDBTransactionMode, createRequests: (store: IDBObjectStore) => readonly IDBRequest[]) =>
    runTransaction(await open(), name, mode, createRequests);

  async function readWholeTable(): Promise<Values> {
    const [keys, values] = await run('readonly', (store) => [store.getAllKeys(), store.getAll()]);
    return new Map((keys as string[]).map((key, index) => [key, (values as unknown[])[index]]));
  }

  /** Returns the table in memory, or undefined if everything is stored in the database. */
  async function findTableInMemory(): Promise<Values | undefined> {
    if (!(await hasSucceeded(open()))) memory ??= new Map();
    return memory;
  }

  /** If the database refuses the values, the whole table moves to memory, and stays there. */
  async function write(values: Values, replacesAll: boolean): Promise<void> {
    const storing = run('readwrite', (store) => {
      if (replacesAll) store.clear();
      return [...values].map(([key, value]) => store.put(value, key));
    });
    const isStored = await hasSucceeded(storing);
    if (isStored && !memory) return;
    const storedValues = memory ?? (await readWholeTable().catch(() => new Map()));
    // While the table was being read, another call may have put it into memory, together with newer values.
    const previousValues = memory ?? storedValues;
    const keptValues = replacesAll ? [] : previousValues;
    // Like IndexedDB, `structuredClone` throws for values that can't be stored, such as functions.
    memory = new Map([...keptValues, ...structuredClone(values)]);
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

function hasSucceeded(step: Promise<unknown>): Promise<boolean> {
  return step.then(
    () => true,
    () => false,
  );
}
