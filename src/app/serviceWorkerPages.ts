/** Whether the app draws this address. The gallery is no page of it, nor are those on which people sign in. */
export function isAppPage(address: string): boolean {
  return !/^\/(gallery|api\/identity)(\/|$)/.test(new URL(address).pathname);
}
