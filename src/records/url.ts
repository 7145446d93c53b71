/** Returns undefined if the text isn't a valid URL. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}

/**
 * Whether the host is this machine, where plain http is safe. Development servers print the local address as
 * "localhost", "127.0.0.1" or "[::1]".
 */
export function isLocalhost({ hostname }: Pick<URL, 'hostname'>): boolean {
  return /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);
}
