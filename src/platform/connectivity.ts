/** Whether the phone has a network at all; the backend may be out of reach all the same. */
export function isOnline(): boolean {
  return navigator.onLine;
}

/** Whether this is the browser's word for a request for which nothing has come back. */
export function hadNoAnswer(error: unknown): boolean {
  return error instanceof TypeError || (error instanceof DOMException && error.name === 'TimeoutError');
}
