import { bundledAssetUrl } from '../../design/bundledAssetUrl';
import { parseUrl } from '../../records/url';

export interface PictureSource {
  readonly url: string;
  /** Comes over the network, so it waits for its turn and may come in the size that it is drawn in. */
  readonly isRemote: boolean;
}

/**
 * Where a picture comes from: the web, the app's own address, the bundled assets, or the text itself ("base64;...").
 * Any other kind of address gives nothing.
 */
export function resolvePictureSource(path: string, packageName?: string): PictureSource | undefined {
  if (/^(https?:\/\/|\/(?![/\\]))/.test(path)) return { url: path, isRemote: true };
  if (path.startsWith('base64;')) {
    const data = path.replaceAll('base64;', '');
    // Only drawings need their kind named; for all others browsers go by the data.
    const kind = /^(PHN2Zy|PD94bW)/.test(data) ? 'svg+xml' : 'png';
    return { url: `data:image/${kind};base64,${data}`, isRemote: false };
  }
  const url = bundledAssetUrl(path, packageName);
  return url === undefined ? undefined : { url, isRemote: false };
}

/** Picture servers scale to "width" and "height", in the screen's own pixels; what the address asks for stands. */
export function addSizeUnlessPresent(pictureUrl: string, size: Size): string {
  const url = parseUrl(pictureUrl, location.href);
  // The browser will find that there is no picture at such an address.
  if (!url) return pictureUrl;
  const wanted = { width: toDevicePixels(size.width), height: toDevicePixels(size.height), fit: 'bounds' };
  for (const [key, value] of Object.entries(wanted)) {
    if (value && !url.searchParams.has(key)) url.search += `${url.search ? '&' : '?'}${key}=${value}`;
  }
  return url.href;
}

/** An address for reports: without its query, which may hold what is nobody's business, and without embedded data. */
export function quoteUrlWithoutQuery(url: string): string {
  return `"${url.split(/[?#;]/, 1)[0]?.slice(0, 200)}"`;
}

interface Size {
  readonly width: number | undefined;
  readonly height: number | undefined;
}

function toDevicePixels(size = 0): number {
  return Math.trunc(size * devicePixelRatio);
}
