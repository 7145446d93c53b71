import { buildUrlIfBundledAssetPath } from '../../design/buildUrlIfBundledAssetPath';
import { parseUrl } from '../../records/url';

export interface PictureSource {
  readonly url: string;
  /**
   * Whether the picture comes from the network. Such a picture waits in a queue, and is requested in the size in which
   * it is drawn.
   */
  readonly isRemote: boolean;
}

/**
 * Returns the URL from which a picture is loaded. `path` can be a web address, a path on the app's own host, the name
 * of a file in the app, or the picture itself ("base64;..."). Returns undefined for anything else.
 */
export function resolvePictureSource(path: string, packageName?: string): PictureSource | undefined {
  const isWebAddress = /^https?:\/\//.test(path);
  // Browsers read "//example.com" and "/\example.com" as the address of another host.
  const isPathOnOwnHost = /^\/(?![/\\])/.test(path);
  if (isWebAddress || isPathOnOwnHost) return { url: path, isRemote: true };
  if (path.startsWith('base64;')) {
    const data = path.replaceAll('base64;', '');
    // Browsers recognise other formats by their data, but SVG only by its media type. In base64 an SVG begins with
    // "PHN2Zy" ("<svg") or "PD94bW" ("<?xm").
    const format = /^(PHN2Zy|PD94bW)/.test(data) ? 'svg+xml' : 'png';
    return { url: `data:image/${format};base64,${data}`, isRemote: false };
  }
  const url = buildUrlIfBundledAssetPath(path, packageName);
  return url === undefined ? undefined : { url, isRemote: false };
}

/**
 * Adds `width` and `height` in device pixels and `fit=bounds` to the URL, so that the server sends the whole picture in
 * this size. Parameters that are already in the URL aren't changed.
 */
export function addSize(pictureUrl: string, size: Size): string {
  const url = parseUrl(pictureUrl, location.href);
  // An invalid URL is returned unchanged. The browser reports the error when it loads the picture.
  if (!url) return pictureUrl;
  const parameters = { width: toDevicePixels(size.width), height: toDevicePixels(size.height), fit: 'bounds' };
  for (const [key, value] of Object.entries(parameters)) {
    // Not `searchParams.set`: it would also rewrite the other parameters, for example "%20" to "+". A URL with a
    // signature would then be invalid.
    if (value && !url.searchParams.has(key)) url.search += `${url.search ? '&' : '?'}${key}=${value}`;
  }
  return url.href;
}

/**
 * Shortens a URL for error reports: its query may contain personal data, and a URL that begins with "base64;" contains
 * a whole picture.
 */
export function quoteUrlWithoutQuery(url: string): string {
  return `"${url.split(/[?#;]/, 1)[0]?.slice(0, 200)}"`;
}

export interface Size {
  readonly width: number | undefined;
  readonly height: number | undefined;
}

function toDevicePixels(size = 0): number {
  return Math.trunc(size * devicePixelRatio);
}
