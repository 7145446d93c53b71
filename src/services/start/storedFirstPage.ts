import { isStartPage } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { sessionIdentity, splashKey, storedLocale } from '../../platform/settings';
import { type JsonMap, map, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { parseJson } from '../../records/values';
import type { AppServices } from '../appServices';
import { type OpenPage, ThemeReference } from '../navigation/navigation';

/** It goes with the shopper: whoever signs out leaves no page behind. */
const firstPageKey = 'last_first_page';
/** The page comes first; after so many milliseconds there is time to keep it. */
const storeDelayMs = 1000;

const LastFirstPage = record('LastFirstPage', {
  address: required(text()),
  /** For whom it was made. */
  owner: required(text()),
  document: required(map()),
  theme: nested(ThemeReference)(),
});

/** The first page as the shopper last saw it. The next start shows it until the backend has answered. */
export function storedFirstPage(address: string, store: KeyValueStore): JsonMap | undefined {
  return storedFirstAddress(store) === address ? readStored(store)?.document : undefined;
}

/** Where the last start began, for the same shopper. */
export function storedFirstAddress(store: KeyValueStore): string | undefined {
  const { address, owner } = readStored(store) ?? {};
  return owner === currentOwner(store) ? address : undefined;
}

/** What it wore. Each start begins in that, whatever it opens. */
export function storedFirstTheme(store: KeyValueStore): OpenPage['theme'] {
  return readStored(store)?.theme;
}

/** Each start looks at it several times, and it is long. */
let latest: { readonly text: string; readonly page: RecordOf<typeof LastFirstPage> | undefined } | undefined;

function readStored(store: KeyValueStore) {
  const text = store.read(firstPageKey) ?? '{}';
  if (latest?.text !== text) latest = { text, page: parseStored(text) };
  return latest.page;
}

function parseStored(text: string) {
  try {
    return LastFirstPage.read(parseJson(text));
  } catch {
    return undefined;
  }
}

export function storeFirstPage(
  { path, address, theme }: OpenPage,
  document: JsonMap,
  { device, report }: AppServices,
): void {
  const { store } = device;
  if (!isStartPage(path, store)) return;
  const owner = currentOwner(store);
  setTimeout(() => {
    if (currentOwner(store) !== owner) return;
    store.write(firstPageKey, JSON.stringify({ address, owner, document, theme }));
    if (theme) import('./splash').then(({ storeSplash }) => storeSplash(theme, device)).catch(report);
    else store.remove(splashKey);
  }, storeDelayMs);
}

function currentOwner(store: KeyValueStore): string {
  return JSON.stringify([sessionIdentity(store), storedLocale(store).language, store.read('x-address-id')]);
}
