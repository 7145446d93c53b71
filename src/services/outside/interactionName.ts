import type { ActionCall } from '../../engine/actions/actionCall';
import { combineCleanups } from '../../engine/state/listeners';

/** Starts the timers for a call. Returns a function that stops them. */
export function startCallTimers(call: ActionCall, locale: Locale, measure: (name: string) => () => void): () => void {
  const isPage = call.url === 'action:load_page' || call.pageLoadingInteraction;
  const kinds = isPage ? (['loading_time', 'load_page'] as const) : (['load_page'] as const);
  return combineCleanups(kinds.map((kind) => measure(interactionName(call, kind, locale))));
}

interface Locale {
  readonly country: string;
  readonly language: string;
}

/** Returns the name under which the monitoring service records how long shoppers have waited for a call. */
export function interactionName(call: ActionCall, kind: 'loading_time' | 'load_page', locale: Locale): string {
  const { url, parameters } = call;
  const place = parameters.path === undefined ? url : dashesToSpaces(parameters.path).replaceAll('/', '');
  if (!call.pageLoadingInteraction && !call.paginated && url !== 'action:load_page')
    return `${locale.country}_${place}`;
  const words = call.pageLoadingInteraction
    ? pathWords(url, locale)
    : call.paginated
      ? dashesToSpaces(url).replaceAll('/', '')
      : place;
  const title = words
    .trim()
    .toLowerCase()
    .replace(/ +/g, ' ')
    .replace(/(^| )./g, (start) => start.toUpperCase());
  return `${locale.country}_${kind}_${title}`;
}

/** Returns the words of a URL's path, without the parts that are the same in all URLs of the shop. */
function pathWords(url: string, { country, language }: Locale): string {
  const path = url.replace(/^[a-z][\w+.-]*:(\/\/[^/?#]*)?/i, '').replace(/[?#].*/, '');
  const own = ['/api', '{countryCode}', '{language}', 'daz-uvuzudiz'].reduce(
    (rest, part) => rest.replaceAll(part, ''),
    path,
  );
  return dashesToSpaces(own.replace(`/${country}/`, '/').replace(`/${language}/`, '/')).replaceAll('/', ' ');
}

function dashesToSpaces(text: string): string {
  return text.replace(/[_-]/g, ' ');
}
