/**
 * The app's settings: short texts by key, there again when the app next starts. An empty text counts as none.
 * It never fails: what can't be read is absent, and what the phone has no room for lasts until the tab is closed.
 */
export interface KeyValueStore {
  read(key: string): string | undefined;
  write(key: string, text: string | undefined): void;
  remove(key: string): void;
  keys(): readonly string[];
}

export function browserKeyValueStore(): KeyValueStore {
  return withFallback(() => localStorage, settingsFallback());
}

/** Its texts are there until the tab is closed, also after a reload or a way over other sites. Other tabs have their own. */
export function tabKeyValueStore(): KeyValueStore {
  const tab = withFallback(() => sessionStorage, memoryKeyValueStore());
  return { ...tab, keys: () => tab.keys().filter((key) => !key.startsWith(settingPrefix)) };
}

/** Begins the names of settings that lie in the tab. */
const settingPrefix = 'setting: ';

function settingsFallback(): KeyValueStore {
  const tab = withFallback(() => sessionStorage, memoryKeyValueStore());
  return {
    read: (key) => tab.read(settingPrefix + key),
    write: (key, text) => tab.write(settingPrefix + key, text),
    remove: (key) => tab.remove(settingPrefix + key),
    keys: () => tab.keys().flatMap((key) => (key.startsWith(settingPrefix) ? key.slice(settingPrefix.length) : [])),
  };
}

/** What doesn't fit into the storage lies in the spare one. */
function withFallback(find: () => Storage, fallback: KeyValueStore): KeyValueStore {
  const storage = storageIfAllowed(find);
  if (!storage) return fallback;
  return {
    read: (key) => fallback.read(key) ?? (storage.getItem(key) || undefined),
    write(key, text = '') {
      fallback.remove(key);
      try {
        storage.setItem(key, text);
      } catch {
        // What was there before is no longer true.
        storage.removeItem(key);
        fallback.write(key, text);
      }
    },
    remove(key) {
      fallback.remove(key);
      storage.removeItem(key);
    },
    keys: () => [...new Set([...Object.keys(storage), ...fallback.keys()])],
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
function storageIfAllowed(find: () => Storage): Storage | undefined {
  try {
    return find();
  } catch {
    return undefined;
  }
}
