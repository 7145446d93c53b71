/** The service worker's cache for pictures of the shop. */
export const pictureCacheName = 'pictures';

/** Map tiles have a cache of their own. Otherwise hundreds of tiles would push the shop's pictures out. */
export const tileCacheName = 'map tiles';
/** Marks the URLs of map tiles for the service worker. Browsers don't send the part after "#" to servers. */
export const tileUrlSuffix = '#tile';

/** The cache for the app's own pictures, icons and fonts. It survives a sign-out and a new release of the app. */
export const assetCacheName = 'looks';

/**
 * Deletes pictures and map tiles. Call this when the shopper signs out, because these files reveal the shopper's
 * address and taste.
 */
export async function clearPictureCaches(): Promise<void> {
  if (!('caches' in globalThis)) return;
  await Promise.all([pictureCacheName, tileCacheName].map((name) => caches.delete(name)));
}

/** Deletes a picture that could not be displayed, so that it is downloaded again next time. */
export async function deleteCachedPicture(url: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const pictures = await caches.open(pictureCacheName);
  await pictures.delete(url, { ignoreVary: true });
}
