/** Where the service worker keeps the pictures that the shopper has seen. */
export const pictureCache = 'pictures';

/** Whoever looks around on a map sees hundreds of tiles. They push each other out, and not the shop's pictures. */
export const tileCache = 'map tiles';
/** The end of a tile's address. The service worker knows it by that; servers never see it. */
export const tileMark = '#tile';

/** The app's own pictures, icons and fonts. They tell nothing about the shopper, and outlast its builds. */
export const lookCache = 'looks';

/** Pictures and tiles tell where the shopper lives and what they like. */
export async function forgetPictures(): Promise<void> {
  if (!('caches' in globalThis)) return;
  await Promise.all([pictureCache, tileCache].map((name) => caches.delete(name)));
}

/** A picture that can't be shown must be asked for anew next time. */
export async function forgetPicture(address: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const pictures = await caches.open(pictureCache);
  await pictures.delete(address, { ignoreVary: true });
}
