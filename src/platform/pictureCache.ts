/** Where the service worker keeps the pictures that the shopper has seen. */
export const pictureCache = 'pictures';

/** A picture that can't be shown must be asked for anew next time. */
export async function forgetPicture(address: string): Promise<void> {
  if (!('caches' in globalThis)) return;
  const pictures = await caches.open(pictureCache);
  await pictures.delete(address, { ignoreVary: true });
}
