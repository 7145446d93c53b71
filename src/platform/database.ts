/** Does several things with one store of a database, all or none, and gives what they result in. */
export type Transaction = (
  store: string,
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => readonly IDBRequest[],
) => Promise<readonly unknown[]>;

/** Opens the database when it is first needed, and anew when the browser has closed it or couldn't open it. */
export function browserDatabase(name: string, stores: readonly string[]) {
  let opening: Promise<IDBDatabase> | undefined;
  const forget = () => {
    opening = undefined;
  };
  /** Fails where people forbid pages to store anything. */
  const open = () => {
    opening ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => {
        for (const store of stores) request.result.createObjectStore(store);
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
    });
    return opening;
  };

  const run: Transaction = async (store, mode, use) => {
    const transaction = (await open()).transaction(store, mode);
    return new Promise((resolve, reject) => {
      let requests: readonly IDBRequest[] = [];
      transaction.oncomplete = () => resolve(requests.map(({ result }) => result));
      transaction.onabort = () => reject(transaction.error);
      try {
        requests = use(transaction.objectStore(store));
      } catch (error) {
        // The browser would keep what was written before something that can't be stored.
        reject(error);
        transaction.abort();
      }
    });
  };
  return { open, run };
}
