/** Where the service worker keeps the pictures that the shopper has seen. */
export const pictureCache = 'pictures';

/** Whoever looks around on a map sees hundreds of tiles. They push each other out, and not the shop's pictures. */
export const tileCache = 'map tiles';
/** The end of a tile's address. The service worker knows it by that; servers never see it. */
export const tileMark = '#tile';

/** A picture that can't be shown must be asked for anew next time. */
export async function forgetPicture(address: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const pictures = await caches.open(pictureCache);
  await pictures.delete(address, { ignoreVary: true });
}
