/**
 * Whether the URL leads to the manual at "/gallery" or to the sign-in pages. They may have the same host as the app,
 * but don't belong to it.
 */
export function isGalleryOrSignIn(url: string): boolean {
  const { href, origin, pathname } = new URL(url);
  const [start = ''] = import.meta.env.VITE_AUTHORIZATION_SERVER.split('{tenant}');
  const signIn = new URL(start, origin).href;
  // In shops without a sign-in, the sign-in URL is empty and resolves to the origin. Every page URL starts with the
  // origin, so each page would count as the sign-in page.
  const isSignIn = signIn !== `${origin}/` && href.startsWith(signIn);
  return /^\/gallery(\/|$)/.test(pathname) || isSignIn;
}

/** Whether the URL names a file of the server, such as "/terms.pdf". Pages of the app have no file extension. */
export function hasFileExtension(url: string): boolean {
  return /\.\w+$/.test(new URL(url).pathname);
}
