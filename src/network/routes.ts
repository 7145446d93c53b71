import type { DocumentStore } from '../platform/documentStores';
import { boolean, type JsonMap, required, text } from '../records/codecs';
import { type RecordOf, record } from '../records/record';

/** Says which address of the backend has the page for a path of the app. */
export const Route = record(
  'Route',
  {
    url: required(text()),
    /** The placeholder to show while the page loads. */
    skeleton: text(),
    path: required(text()),
    /** Only for people who are signed in. */
    isPrivate: required(boolean()),
    introAnimation: text(),
  },
  { writeNull: true },
);
export type Route = RecordOf<typeof Route>;

/** "/home" does not find "/home/". */
export async function findRoute(routes: DocumentStore, path: string): Promise<Route | undefined> {
  const stored = await routes.get(path);
  return stored && Route.read(stored);
}

/** The app's own page for times without a network. The backend knows nothing of it. */
export const offlinePath = '/local_offline';

/** The app's own page that names whose work it is made of. */
export const licensesPath = '/licenses';

/** When the shop has last told all its routes, in milliseconds since 1970. */
export function routesReplacedAt(store: DocumentStore): number {
  return replacementTimes.get(store) ?? 0;
}

const replacementTimes = new WeakMap<DocumentStore, number>();

/**
 * They take the place of those before, unless there are others that can't be read: an app that knew none could open no
 * page. Of the pages that it begins with it keeps those that the new ones lack.
 */
export async function storeRoutes(
  store: DocumentStore,
  routes: readonly Route[],
  replaceAll: boolean,
  firstPagePaths: readonly string[],
): Promise<void> {
  const documents = new Map(routes.map((route) => [route.path, Route.write(route) as JsonMap]));
  if (!replaceAll || routes.length === 0) return store.put(documents);
  for (const path of [offlinePath, ...firstPagePaths]) {
    const known = documents.get(path) ?? (await store.get(path));
    if (known) documents.set(path, known);
  }
  await store.replace(documents);
  replacementTimes.set(store, Date.now());
}
