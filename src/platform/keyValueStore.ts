/**
 * Stores short texts by key. An empty text counts as missing. No method throws: `read` returns undefined if it fails,
 * and a text that doesn't fit into the storage is kept until the tab is closed.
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

/** Stores texts for this tab only, until it is closed. They survive a reload and visits to other sites. */
export function tabKeyValueStore(): KeyValueStore {
  const tab = withFallback(() => sessionStorage, memoryKeyValueStore());
  return { ...tab, keys: () => tab.keys().filter((key) => !key.startsWith(settingPrefix)) };
}

/** The prefix of settings that are stored in the tab because `localStorage` is full or blocked. */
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

/** Uses `fallback` for texts that don't fit into the storage. */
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
        // Remove the old text from `storage`. `fallback` keeps the new text only until the tab is closed, and after
        // that the app would read the old text again.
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

/** Returns undefined if the user has blocked storage. */
function storageIfAllowed(find: () => Storage): Storage | undefined {
  try {
    return find();
  } catch {
    return undefined;
  }
}
