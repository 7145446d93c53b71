/** Whether the app draws this address. The gallery is no page of it, nor are those on which people sign in. */
export function isAppPage(url: string): boolean {
  const { href, origin, pathname } = new URL(url);
  const [start = ''] = import.meta.env.VITE_AUTHORIZATION_SERVER.split('{tenant}');
  const signIn = new URL(start, origin).href;
  // A shop without a sign-in has no address for it.
  const isSignIn = signIn !== `${origin}/` && href.startsWith(signIn);
  return !/^\/gallery(\/|$)/.test(pathname) && !isSignIn;
}

/** Such as "/terms.pdf". The host has it, and no page of the app is called so. */
export function hasFileExtension(url: string): boolean {
  return /\.\w+$/.test(new URL(url).pathname);
}
