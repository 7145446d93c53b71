import { isHomeOrEntrancePage } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { readLocaleIfStored, readValuesIdentifyingShopperAndStore, splashKey } from '../../platform/settings';
import { type JsonMap, map, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';
import type { AppServices } from '../appServices';
import { type OpenPage, ThemeReference } from '../navigation/navigation';

/** This key has no prefix "persistent:", so the page is deleted when the shopper signs out. */
const firstPageKey = 'last_first_page';
/** How long to wait before the page is stored, so that storing it doesn't delay its appearance. */
const storeDelayMs = 1000;

const LastFirstPage = record('LastFirstPage', {
  address: required(text()),
  /** Identifies the shopper for whom the page was made. */
  owner: required(text()),
  document: required(map()),
  theme: nested(ThemeReference)(),
});
type LastFirstPage = RecordOf<typeof LastFirstPage>;

/**
 * Returns the first page as the shopper last saw it. When the app starts again, it shows this page until the backend
 * has responded.
 */
export function readStartPageForCurrentOwner(expectedAddress: string, store: KeyValueStore): JsonMap | undefined {
  return readStartAddressForCurrentOwner(store) === expectedAddress ? readLastFirstPage(store)?.document : undefined;
}

/** Returns the path and query of the page on which the app last started, if the shopper is still the same. */
export function readStartAddressForCurrentOwner(store: KeyValueStore): string | undefined {
  const { address, owner } = readLastFirstPage(store) ?? {};
  return owner === getPageOwner(store) ? address : undefined;
}

/** Returns the theme of the stored page. The app starts in this theme, whichever page it opens. */
export function readStoredFirstTheme(store: KeyValueStore): OpenPage['theme'] {
  return readLastFirstPage(store)?.theme;
}

/**
 * The latest stored text and the page that was parsed from it. The app reads the page several times while it starts,
 * and parsing is slow.
 */
let latestParsed: { readonly text: string; readonly page: LastFirstPage | undefined } | undefined;

function readLastFirstPage(store: KeyValueStore): LastFirstPage | undefined {
  const text = store.read(firstPageKey) ?? '{}';
  if (latestParsed?.text !== text) latestParsed = { text, page: parseStored(text) };
  return latestParsed.page;
}

function parseStored(text: string): LastFirstPage | undefined {
  try {
    return LastFirstPage.read(parseJsonOrThrow(text));
  } catch {
    return undefined;
  }
}

/** Stores a start page and its splash screen for the next start of the app. Does nothing for other pages. */
export function storeStartPage(
  { path, address, theme }: OpenPage,
  document: JsonMap,
  { device, report }: AppServices,
): void {
  const { store } = device;
  if (!isHomeOrEntrancePage(path, store)) return;
  const owner = getPageOwner(store);
  setTimeout(() => {
    // In the meantime, the shopper may have signed out or changed the language.
    if (getPageOwner(store) !== owner) return;
    store.write(firstPageKey, JSON.stringify({ address, owner, document, theme }));
    if (theme) import('./splash').then(({ storeSplash }) => storeSplash(theme, device)).catch(report);
    else store.remove(splashKey);
  }, storeDelayMs);
}

function getPageOwner(store: KeyValueStore): string {
  return JSON.stringify([
    readValuesIdentifyingShopperAndStore(store),
    readLocaleIfStored(store).language,
    store.read('x-address-id'),
  ]);
}
