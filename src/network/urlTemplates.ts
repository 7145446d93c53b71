import { doesAppUseActionParameter } from '../engine/actions/callParameters';
import type { KeyValueStore } from '../platform/keyValueStore';
import { readLocaleIfStored } from '../platform/settings';
import type { Texts } from './dependencies';

interface FilledUrlWithUsedKeys {
  readonly url: string;
  /** The names of the values for which the URL has a placeholder. */
  readonly usedKeys: ReadonlySet<string>;
}

/**
 * Replaces the placeholders of a URL, such as "https://shop.example/items/{id}?sort={order}". Values are escaped, so
 * that nothing a shopper enters can lead to another host or folder, or add a query parameter. Only a placeholder at the
 * very start stands for a whole URL, and its value is not escaped.
 */
export function fillUrlTemplate(template: string, values: Texts): FilledUrlWithUsedKeys {
  const hostEnd = /^\w+:\/\/[^/?#]*/.exec(template)?.[0].length ?? 0;
  const queryStart = template.indexOf('?');
  const usedKeys = new Set<string>();
  const url = template.replace(/\{([^{}]*)\}/g, (placeholder, key: string, index: number) => {
    if (!Object.hasOwn(values, key)) return placeholder;
    usedKeys.add(key);
    const value = values[key] ?? '';
    if (index === 0) return value;
    const isInPath = index >= hostEnd && (queryStart < 0 || index < queryStart);
    return isInPath ? encodePath(value) : encodeURIComponent(value);
  });
  return { url, usedKeys };
}

/**
 * Fills in the country and the language, because a backend can have a separate URL for each combination:
 * "https://{countryCode}.shop.example/{language}".
 */
export function fillLocaleInUrl(template: string, store: KeyValueStore): string {
  const { country = 'countryCode', language = 'language' } = readLocaleIfStored(store);
  return fillUrlTemplate(template, { countryCode: country, language }).url;
}

/**
 * For URLs from outside, such as a link in a message: removes the query parameters that control the app, and keeps all
 * others.
 */
export function removeParametersForApp(url: string): string {
  const [base = '', query = ''] = url.replace(/#.*/s, '').split(/\?(.*)/s);
  const parameters = [...new URLSearchParams(query)];
  const harmless = parameters.filter(([key]) => !doesAppUseActionParameter(key));
  if (harmless.length === parameters.length) return url;
  return harmless.length > 0 ? `${base}?${new URLSearchParams(harmless)}` : base;
}

/** Escapes a value that may contain several segments of a path, and removes those that lead to another folder. */
function encodePath(path: string): string {
  return path
    .split('/')
    .filter((segment) => segment !== '.' && segment !== '..')
    .map(encodeURIComponent)
    .join('/');
}
