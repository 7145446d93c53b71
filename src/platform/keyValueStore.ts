/**
 * The app's settings: short texts by key, there again when the app next starts. An empty text counts as none.
 * It never fails: what can't be read is absent, and what can't be written leaves the old text.
 */
export interface KeyValueStore {
  read(key: string): string | undefined;
  write(key: string, text: string | undefined): void;
  remove(key: string): void;
  keys(): readonly string[];
}

export function browserKeyValueStore(): KeyValueStore {
  return storeIn(() => localStorage);
}

/** Its texts are there until the tab is closed, also after a reload or a way over other sites. Other tabs have their own. */
export function tabKeyValueStore(): KeyValueStore {
  return storeIn(() => sessionStorage);
}

function storeIn(find: () => Storage): KeyValueStore {
  const storage = allowed(find);
  if (!storage) return memoryKeyValueStore();
  return {
    read: (key) => storage.getItem(key) || undefined,
    write(key, text = '') {
      try {
        storage.setItem(key, text);
      } catch {
        // The storage is full.
      }
    },
    remove: (key) => storage.removeItem(key),
    keys: () => Object.keys(storage),
  };
}

export function memoryKeyValueStore(texts: Readonly<Record<string, string>> = {}): KeyValueStore {
  const entries = new Map(Object.entries(texts));
  return {
    read: (key) => entries.get(key) || undefined,
    write: (key, text = '') => void entries.set(key, text),
    remove: (key) => void entries.delete(key),
    keys: () => [...entries.keys()],
  };
}

/** People can forbid pages to store anything; the app then works until it is closed. */
function allowed(find: () => Storage): Storage | undefined {
  try {
    return find();
  } catch {
    return undefined;
  }
}
