import { isParameterForApp } from '../engine/actions/callParameters';
import type { KeyValueStore } from '../platform/keyValueStore';
import { storedLocale } from '../platform/settings';
import type { Texts } from './dependencies';

interface FilledUrl {
  readonly url: string;
  /** The values that no placeholder has used up. */
  readonly unusedValues: Texts;
}

/**
 * Puts values into an address with placeholders: "https://shop.example/items/{id}?sort={order}".
 * What people enter stays in its place: it can lead to no other host, folder or query parameter. Only a placeholder
 * at the very start stands for an address itself and takes its value as it is.
 */
export function fillUrlTemplate(template: string, values: Texts): FilledUrl {
  const hostEnd = /^\w+:\/\/[^/?#]*/.exec(template)?.[0].length ?? 0;
  const queryStart = template.indexOf('?');
  const unused = new Map(Object.entries(values));
  const url = template.replace(/\{([^{}]*)\}/g, (placeholder, key: string, at: number) => {
    if (!Object.hasOwn(values, key)) return placeholder;
    const value = values[key] ?? '';
    unused.delete(key);
    if (at === 0) return value;
    const inPath = at >= hostEnd && (queryStart < 0 || at < queryStart);
    return inPath ? encodePath(value) : encodeURIComponent(value);
  });
  return { url, unusedValues: Object.fromEntries(unused) };
}

/** The backend can have other addresses for each country and language: "https://{countryCode}.shop.example/{language}". */
export function fillLocaleInUrl(template: string, store: KeyValueStore): string {
  const { country = 'countryCode', language = 'language' } = storedLocale(store);
  return fillUrlTemplate(template, { countryCode: country, language }).url;
}

/** An address that a stranger has written. It says what is asked for; what would tell the app to do something goes. */
export function removeControlParameters(address: string): string {
  const [place = '', query = ''] = address.replace(/#.*/s, '').split(/\?(.*)/s);
  const given = [...new URLSearchParams(query)];
  const asked = given.filter(([key]) => !isParameterForApp(key));
  if (asked.length === given.length) return address;
  return asked.length > 0 ? `${place}?${new URLSearchParams(asked)}` : place;
}

function encodePath(path: string): string {
  return path
    .split('/')
    .filter((segment) => segment !== '.' && segment !== '..')
    .map(encodeURIComponent)
    .join('/');
}
