import { appInfo } from './appInfo';
import { buildSettings } from './buildSettings';

const schemes = /^(https?|mailto|tel):/i;

/** Opens an address outside the app: in the browser, the mail app or the telephone. */
export function openExternally(address: string): void {
  const url = toExternalUrl(address.trim());
  const window = url.protocol.startsWith('http') ? open(url, '_blank') : undefined;
  // Long after the last tap browsers open no window more. What is left is the app's own.
  if (!window) location.assign(url);
  // The site can do nothing with the app.
  else window.opener = null;
}

/** Opens an app's page in the phone's store: this app's own when none is named. */
export function openAppStore(appId = appInfo.packageName): void {
  location.assign(buildSettings().appStoreUrl.replace('{appId}', encodeURIComponent(appId)));
}

/**
 * An address without a scheme is a web address. Schemes other than those above are refused, because they could run
 * code in the app's own page.
 */
export function toExternalUrl(address: string): URL {
  if (schemes.test(address)) return new URL(address);
  // "shop.example:8080" begins with a host and its port.
  const [scheme] = /^[a-z][a-z\d+.-]*:(?!\d)/i.exec(address) ?? [];
  if (scheme) throw new Error(`URLs that begin with "${scheme}" can't be opened.`);
  return new URL(`https://${address}`);
}
