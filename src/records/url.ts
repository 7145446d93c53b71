/** Returns undefined if the text isn't a valid URL. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}

/**
 * Whether the host is this machine, so that requests are safe without https. Servers print its address in several
 * forms.
 */
export function isLocalhost({ hostname }: Pick<URL, 'hostname'>): boolean {
  return /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);
}
