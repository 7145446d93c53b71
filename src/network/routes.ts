import type { DocumentStore } from '../platform/documentStores';
import { boolean, type JsonMap, required, text } from '../records/codecs';
import { type RecordOf, record } from '../records/record';

/** Assigns the URL of a page at the backend to a path in the app. */
export const Route = record(
  'Route',
  {
    url: required(text()),
    /** The placeholder to show while the page loads. */
    skeleton: text(),
    path: required(text()),
    /** Whether a link from outside the app only opens the page for shoppers who are signed in. */
    isPrivate: required(boolean()),
    introAnimation: text(),
  },
  { writeNull: true },
);
export type Route = RecordOf<typeof Route>;

/** Finds the route with exactly this path: "/home" does not find "/home/". */
export async function findRoute(routes: DocumentStore, path: string): Promise<Route | undefined> {
  const stored = await routes.get(path);
  return stored && Route.read(stored);
}

/** The path of the app's built-in offline page. The backend doesn't know this path. */
export const offlinePath = '/local_offline';

/** The path of the app's built-in page with the licenses of the libraries that it uses. */
export const licensesPath = '/licenses';

/**
 * Returns the time at which the backend last sent a complete list of routes, in milliseconds since 1970. The time is 0
 * if it has sent none since the app was opened.
 */
export function getReplacementTimeInThisRun(routes: DocumentStore): number {
  return replacementTimes.get(routes) ?? 0;
}

const replacementTimes = new WeakMap<DocumentStore, number>();

/** Adds routes to those that are stored. A new route replaces the stored one with the same path. */
export async function putRoutes(store: DocumentStore, routes: readonly Route[]): Promise<void> {
  await store.put(createDocuments(routes));
}

/**
 * Stores `routes` and deletes all other stored routes, except for the offline page and the paths in
 * `pathsToKeepIfMissing`. Those paths are the shop's first pages, without which the app could not open any page.
 */
export async function replaceRoutes(
  store: DocumentStore,
  routes: readonly Route[],
  pathsToKeepIfMissing: readonly string[],
): Promise<void> {
  const documents = createDocuments(routes);
  for (const path of [offlinePath, ...pathsToKeepIfMissing]) {
    const document = documents.get(path) ?? (await store.get(path));
    if (document) documents.set(path, document);
  }
  await store.replace(documents);
  replacementTimes.set(store, Date.now());
}

function createDocuments(routes: readonly Route[]): Map<string, JsonMap> {
  return new Map(routes.map((route) => [route.path, Route.write(route) as JsonMap]));
}
