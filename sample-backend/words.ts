/** Splits a text into lower-case words without accents, so that a search for "cafe" finds "Café". */
export function splitIntoPlainWords(text: string): string[] {
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}

/** Returns a regular expression that matches exactly this text. */
export function exactMatchPattern(text: string): string {
  return `^${text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}$`;
}
