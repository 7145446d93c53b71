/**
 * Whether the app itself draws the page with this URL. The manual at "/gallery" and the sign-in pages don't belong to
 * the app.
 */
export function isNeitherGalleryNorSignIn(url: string): boolean {
  const { href, origin, pathname } = new URL(url);
  const [start = ''] = import.meta.env.VITE_AUTHORIZATION_SERVER.split('{tenant}');
  const signIn = new URL(start, origin).href;
  // Shops without a sign-in leave this setting empty. An empty setting would match every page.
  const isSignIn = signIn !== `${origin}/` && href.startsWith(signIn);
  return !/^\/gallery(\/|$)/.test(pathname) && !isSignIn;
}

/** Whether the URL names a file of the server, such as "/terms.pdf". Pages of the app have no file extension. */
export function hasFileExtension(url: string): boolean {
  return /\.\w+$/.test(new URL(url).pathname);
}
