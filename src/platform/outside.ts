const schemes = ['http:', 'https:', 'mailto:', 'tel:'];

/**
 * Opens an address outside the app: in the browser, the mail app or the telephone. One without a scheme is a web
 * address. Other schemes are refused, because they could run code in the app's own page.
 */
export function openOutside(address: string): void {
  const trimmed = address.trim();
  const url = new URL(/^[a-z][a-z\d+.-]*:(?!\d)/i.test(trimmed) ? trimmed : `https://${trimmed}`);
  if (!schemes.includes(url.protocol)) throw new Error(`Addresses that begin with "${url.protocol}" are not opened.`);
  if (url.protocol.startsWith('http')) open(url, '_blank', 'noopener');
  else location.assign(url);
}
