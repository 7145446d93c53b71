import type { ActionCall } from '../../engine/actions/actionCall';
import { combineCleanups } from '../../engine/state/listeners';

/** Starts to measure how long the shopper waits for a call. Call the returned function when the wait is over. */
export function startCallTimers(
  call: ActionCall,
  locale: Locale,
  startTimer: (name: string) => () => void,
): () => void {
  const isPage = call.url === 'action:load_page' || call.pageLoadingInteraction;
  const kinds = isPage ? (['loading_time', 'load_page'] as const) : (['load_page'] as const);
  return combineCleanups(kinds.map((kind) => startTimer(createInteractionNameWithCountry(call, kind, locale))));
}

interface Locale {
  readonly country: string;
  readonly language: string;
}

/** Returns the name under which the monitoring service records how long shoppers have waited for a call. */
export function createInteractionNameWithCountry(
  call: ActionCall,
  kind: 'loading_time' | 'load_page',
  locale: Locale,
): string {
  const isPage = call.pageLoadingInteraction || call.paginated || call.url === 'action:load_page';
  if (!isPage) return `${locale.country}_${pathOrUrl(call)}`;
  return `${locale.country}_${kind}_${capitalizeWords(pageTitle(call, locale))}`;
}

/** Writes each word with a capital letter: " best  SELLERS" becomes "Best Sellers". */
function capitalizeWords(text: string): string {
  const words = text.trim().toLowerCase().replace(/ +/g, ' ');
  return words.replace(/(^| )./g, (start) => start.toUpperCase());
}

function pageTitle(call: ActionCall, locale: Locale): string {
  if (call.pageLoadingInteraction) return pathWords(call.url, locale);
  if (call.paginated) return dashesToSpaces(call.url).replaceAll('/', '');
  return pathOrUrl(call);
}

function pathOrUrl({ url, parameters }: ActionCall): string {
  return parameters.path === undefined ? url : dashesToSpaces(parameters.path).replaceAll('/', '');
}

/**
 * Returns the words of a URL's path, without the parts that are the same in all URLs of the shop. For example, the URL
 * "https://shop.example/api/CO/es/store/deals?page=2" becomes " store deals".
 */
function pathWords(url: string, { country, language }: Locale): string {
  const withoutOrigin = url.replace(/^[a-z][\w+.-]*:(\/\/[^/?#]*)?/i, '');
  let path = withoutOrigin.replace(/[?#].*/, '');
  for (const part of ['/api', '{countryCode}', '{language}', 'daz-uvuzudiz']) path = path.replaceAll(part, '');
  path = path.replace(`/${country}/`, '/').replace(`/${language}/`, '/');
  return dashesToSpaces(path).replaceAll('/', ' ');
}

function dashesToSpaces(text: string): string {
  return text.replace(/[_-]/g, ' ');
}
