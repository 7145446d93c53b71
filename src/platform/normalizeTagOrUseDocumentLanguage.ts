/** Returns the requested language if it is valid, or else the shopper's. */
export function normalizeTagOrUseDocumentLanguage(languageTag?: string): string {
  const tags = [languageTag, document.documentElement.lang].map((tag = '') => tag.replaceAll('_', '-'));
  return tags.find(isLanguage) ?? 'en';
}

function isLanguage(tag: string): boolean {
  try {
    return Intl.getCanonicalLocales(tag).length > 0;
  } catch {
    return false;
  }
}
