/** Where the service worker keeps the pictures that the shopper has seen. */
export const pictureCacheName = 'pictures';

/** Whoever looks around on a map sees hundreds of tiles. They push each other out, and not the shop's pictures. */
export const tileCacheName = 'map tiles';
/** The end of a tile's address. The service worker knows it by that; servers never see it. */
export const tileUrlSuffix = '#tile';

/** The app's own pictures, icons and fonts. They tell nothing about the shopper, and outlast its builds. */
export const assetCacheName = 'looks';

/** Pictures and tiles tell where the shopper lives and what they like. */
export async function clearPictureCaches(): Promise<void> {
  if (!('caches' in globalThis)) return;
  await Promise.all([pictureCacheName, tileCacheName].map((name) => caches.delete(name)));
}

/** A picture that can't be shown must be asked for anew next time. */
export async function deleteCachedPicture(url: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const pictures = await caches.open(pictureCacheName);
  await pictures.delete(url, { ignoreVary: true });
}
