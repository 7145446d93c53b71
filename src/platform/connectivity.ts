/** Whether the phone has a network at all; the backend may be out of reach all the same. */
export function isOnline(): boolean {
  return navigator.onLine;
}
