import { isStartPage } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { sessionIdentity, splashKey, storedLocale } from '../../platform/settings';
import { type JsonMap, map, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { parseJson } from '../../records/values';
import { type OpenPage, ThemeReference } from '../navigation/navigation';
import type { AppParts } from '../parts';

/** It goes with the shopper: whoever signs out leaves no page behind. */
const setting = 'last_first_page';
/** The page comes first; after so many milliseconds there is time to keep it. */
const calm = 1000;

const LastFirstPage = record('LastFirstPage', {
  address: required(text()),
  /** For whom it was made. */
  owner: required(text()),
  document: required(map()),
  theme: nested(ThemeReference)(),
});

/** The first page as the shopper last saw it. The next start shows it until the backend has answered. */
export function lastFirstPage(address: string, store: KeyValueStore): JsonMap | undefined {
  return lastAddress(store) === address ? kept(store)?.document : undefined;
}

/** Where the last start began, for the same shopper. */
export function lastAddress(store: KeyValueStore): string | undefined {
  const { address, owner } = kept(store) ?? {};
  return owner === ownerIn(store) ? address : undefined;
}

/** What it wore. Each start begins in that, whatever it opens. */
export function lastTheme(store: KeyValueStore): OpenPage['theme'] {
  return kept(store)?.theme;
}

/** Each start looks at it several times, and it is long. */
let latest: { readonly text: string; readonly page: RecordOf<typeof LastFirstPage> | undefined } | undefined;

function kept(store: KeyValueStore) {
  const text = store.read(setting) ?? '{}';
  if (latest?.text !== text) latest = { text, page: pageIn(text) };
  return latest.page;
}

function pageIn(text: string) {
  try {
    return LastFirstPage.read(parseJson(text));
  } catch {
    return undefined;
  }
}

export function keepFirstPage(
  { path, address, theme }: OpenPage,
  document: JsonMap,
  { device, report }: AppParts,
): void {
  const { store } = device;
  if (!isStartPage(path, store)) return;
  const owner = ownerIn(store);
  setTimeout(() => {
    if (ownerIn(store) !== owner) return;
    store.write(setting, JSON.stringify({ address, owner, document, theme }));
    if (theme) import('./splash').then(({ keepSplash }) => keepSplash(theme, device)).catch(report);
    else store.remove(splashKey);
  }, calm);
}

function ownerIn(store: KeyValueStore): string {
  return JSON.stringify([sessionIdentity(store), storedLocale(store).language, store.read('x-address-id')]);
}
