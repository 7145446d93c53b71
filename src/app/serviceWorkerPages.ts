/** Whether the app draws this address. The gallery is no page of it, nor are those on which people sign in. */
export function isAppPage(address: string): boolean {
  const { href, origin, pathname } = new URL(address);
  const [signIn = ''] = import.meta.env.VITE_AUTHORIZATION_SERVER.split('{tenant}');
  return !/^\/gallery(\/|$)/.test(pathname) && !href.startsWith(new URL(signIn, origin).href);
}

/** Such as "/terms.pdf". The host has it, and no page of the app is called so. */
export function isFile(address: string): boolean {
  return /\.\w+$/.test(new URL(address).pathname);
}
