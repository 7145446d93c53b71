import type { RecordOf } from '../../records/record';
import { parseUrl } from '../../records/url';
import type { WebViewDefinition } from './definitions';

type Rules = Pick<
  RecordOf<typeof WebViewDefinition>,
  'url' | 'errorUrl' | 'successUrl' | 'allowedUrlDomain' | 'allowedDomains'
>;

/**
 * Returns the URL of a web page. A relative URL is resolved against the URL of the app. Returns undefined for all URLs
 * that don't begin with "http", because a "javascript:" URL could run code in the app's page.
 */
export function resolveHttpUrl(text: string | undefined): URL | undefined {
  const url = text ? parseUrl(text, location.href) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url : undefined;
}

/**
 * Returns the hosts whose pages a web view may show. They include the host of the first page (`url`), unless
 * `allowedUrlDomain` is false.
 */
export function listHostsAllowedInWebView({
  url,
  errorUrl,
  successUrl,
  allowedUrlDomain: isUrlAllowed,
  allowedDomains,
}: Rules): readonly string[] {
  const allowedUrls = [errorUrl, successUrl, isUrlAllowed ? url : undefined];
  const hosts = allowedUrls.map((allowedUrl) => resolveHttpUrl(allowedUrl)?.hostname ?? '');
  // An empty host would allow all URLs without a host, such as "javascript:" URLs.
  return [...hosts, ...allowedDomains].filter((host) => host !== '');
}

/**
 * Whether a URL begins with one of the links. A link such as "/product" belongs to the app's own host. A link without a
 * path, such as "https://shop.example", doesn't match longer host names such as "https://shop.example.com".
 */
export function startsWithDeepLink(url: string, deepLinks: readonly string[]): boolean {
  return deepLinks.some((deepLink) => {
    const link = deepLink.startsWith('/') ? location.origin + deepLink : deepLink;
    if (link === '' || !url.startsWith(link)) return false;
    const hasNoPath = /^[^/?#]+:\/\/[^/?#]+$/.test(link);
    return !hasNoPath || /^([/?#]|$)/.test(url.slice(link.length));
  });
}

/**
 * Whether one of the rules allows an origin. A rule is an origin ("https://pay.example"), all subdomains of a host
 * ("https://*.pay.example"), or "*" for any origin.
 */
export function isAllowedOrigin(origin: string, rules: readonly string[]): boolean {
  return rules.some((rule) => {
    if (rule === '*') return true;
    if (!rule.includes('*')) return resolveHttpUrl(rule)?.origin === origin;
    const [scheme = '', hostEnding = ''] = rule.split('*');
    const isValidRule = /^https?:\/\/$/.test(scheme) && /^\.[^.]/.test(hostEnding);
    return isValidRule && origin.startsWith(scheme) && origin.endsWith(hostEnding);
  });
}
