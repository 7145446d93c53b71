import type { ActionCall } from '../../engine/actions/actionCall';
import { combineCleanups } from '../../engine/state/listeners';

/** Starts the timers for a call. Returns a function that stops them. */
export function measureWaitForCall(
  call: ActionCall,
  locale: Locale,
  measure: (name: string) => () => void,
): () => void {
  const isPage = call.url === 'action:load_page' || call.pageLoadingInteraction;
  const kinds = isPage ? (['loading_time', 'load_page'] as const) : (['load_page'] as const);
  return combineCleanups(kinds.map((kind) => measure(createInteractionName(call, kind, locale))));
}

interface Locale {
  readonly country: string;
  readonly language: string;
}

/** Returns the name under which the monitoring service records how long shoppers have waited for a call. */
export function createInteractionName(call: ActionCall, kind: 'loading_time' | 'load_page', locale: Locale): string {
  const isPage = call.pageLoadingInteraction || call.paginated || call.url === 'action:load_page';
  if (!isPage) return `${locale.country}_${pathOrUrl(call)}`;
  const title = pageTitle(call, locale)
    .trim()
    .toLowerCase()
    .replace(/ +/g, ' ')
    .replace(/(^| )./g, (start) => start.toUpperCase());
  return `${locale.country}_${kind}_${title}`;
}

function pageTitle(call: ActionCall, locale: Locale): string {
  if (call.pageLoadingInteraction) return pathWords(call.url, locale);
  if (call.paginated) return dashesToSpaces(call.url).replaceAll('/', '');
  return pathOrUrl(call);
}

function pathOrUrl({ url, parameters }: ActionCall): string {
  return parameters.path === undefined ? url : dashesToSpaces(parameters.path).replaceAll('/', '');
}

/** Returns the words of a URL's path, without the parts that are the same in all URLs of the shop. */
function pathWords(url: string, { country, language }: Locale): string {
  let path = url.replace(/^[a-z][\w+.-]*:(\/\/[^/?#]*)?/i, '').replace(/[?#].*/, '');
  for (const part of ['/api', '{countryCode}', '{language}', 'daz-uvuzudiz']) path = path.replaceAll(part, '');
  path = path.replace(`/${country}/`, '/').replace(`/${language}/`, '/');
  return dashesToSpaces(path).replaceAll('/', ' ');
}

function dashesToSpaces(text: string): string {
  return text.replace(/[_-]/g, ' ');
}
