import type { RecordOf } from '../../records/record';
import { parseUrl } from '../../records/url';
import type { WebViewDefinition } from './definitions';

type Rules = Pick<
  RecordOf<typeof WebViewDefinition>,
  'url' | 'errorUrl' | 'successUrl' | 'allowedUrlDomain' | 'allowedDomains'
>;

/** An address of the web; nothing for any other kind, which could run code in the app's own page. */
export function parseWebUrl(text: string | undefined): URL | undefined {
  const url = text ? parseUrl(text, location.href) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url : undefined;
}

/** The hosts whose pages a web view may show. */
export function findAllowedHosts({
  url,
  errorUrl,
  successUrl,
  allowedUrlDomain,
  allowedDomains,
}: Rules): readonly string[] {
  const addresses = [errorUrl, successUrl, allowedUrlDomain ? url : undefined];
  const hosts = addresses.map((address) => parseWebUrl(address)?.hostname);
  return [...hosts, ...allowedDomains].filter((host) => host !== undefined && host !== '') as string[];
}

/**
 * Whether an address begins as one of these links. One that names no more than a host means that host only, and "/product"
 * is a page of the app's own address.
 */
export function startsWithDeepLink(url: string, deepLinks: readonly string[]): boolean {
  return deepLinks.some((given) => {
    const link = given.startsWith('/') ? location.origin + given : given;
    if (link === '' || !url.startsWith(link)) return false;
    const endsInHost = /^[^/?#]+:\/\/[^/?#]+$/.test(link);
    return !endsInHost || /^([/?#]|$)/.test(url.slice(link.length));
  });
}

/** Rules are origins ("https://pay.example"), all hosts below one ("https://*.pay.example"), or "*" for any. */
export function isAllowedOrigin(origin: string, rules: readonly string[]): boolean {
  return rules.some((rule) => {
    const [scheme, domain] = rule.split('*');
    if (rule === '*') return true;
    if (domain === undefined) return parseWebUrl(rule)?.origin === origin;
    return (
      /^https?:\/\/$/.test(scheme ?? '') &&
      /^\.[^.]/.test(domain) &&
      origin.startsWith(`${scheme}`) &&
      origin.endsWith(domain)
    );
  });
}
