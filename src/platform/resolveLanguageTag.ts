/** Returns the requested language if it is valid, or else the shopper's. */
export function resolveLanguageTag(requested?: string): string {
  const tags = [requested, document.documentElement.lang].map((tag = '') => tag.replaceAll('_', '-'));
  return tags.find(isLanguage) ?? 'en';
}

function isLanguage(tag: string): boolean {
  try {
    return Intl.getCanonicalLocales(tag).length > 0;
  } catch {
    return false;
  }
}
