/** The service worker keeps the pictures that the shopper has seen in caches whose names begin so. */
export const pictureCache = 'pictures';

/** A picture that can't be shown must be asked for anew next time. */
export async function forgetPicture(address: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const names = await caches.keys();
  for (const name of names.filter((name) => name.startsWith(pictureCache))) {
    const cache = await caches.open(name);
    await cache.delete(address);
  }
}
