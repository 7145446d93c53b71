import { appInfo } from './appInfo';
import { readBuildSettings } from './buildSettings';

const schemes = /^(https?|mailto|tel):/i;

/** Opens a URL outside the app: in the browser, the mail app or the phone app. Throws for any other kind of URL. */
export function openInNewTabOrHere(webMailOrPhoneAddress: string): void {
  const url = parseUrlWithAllowedSchemeOrThrow(webMailOrPhoneAddress.trim());
  const window = url.protocol.startsWith('http') ? open(url, '_blank') : undefined;
  // Browsers block new windows if the last tap was too long ago. The URL then opens in the app's own window.
  if (!window) location.assign(url);
  // Without this, the opened site could control the app's window.
  else window.opener = null;
}

/** Opens the page of an app in the phone's app store. `appId` is the app's package name. */
export function openAppStore(appId = appInfo.packageName): void {
  location.assign(readBuildSettings().appStoreUrl.replace('{appId}', encodeURIComponent(appId)));
}

/**
 * Parses an address that was written in a document, and returns it as a URL. An address without a scheme counts as a
 * web address. Schemes such as "javascript:" are refused, because they would run code inside the app.
 */
export function parseUrlWithAllowedSchemeOrThrow(addressWithOptionalScheme: string): URL {
  if (schemes.test(addressWithOptionalScheme)) return new URL(addressWithOptionalScheme);
  // In "shop.example:8080" the text before the colon is a host, not a scheme.
  const [scheme] = /^[a-z][a-z\d+.-]*:(?!\d)/i.exec(addressWithOptionalScheme) ?? [];
  if (scheme) throw new Error(`URLs that begin with "${scheme}" can't be opened.`);
  return new URL(`https://${addressWithOptionalScheme}`);
}
