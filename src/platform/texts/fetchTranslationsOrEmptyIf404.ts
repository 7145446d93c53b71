import { ChunkLoadError } from '../loadChunk';
import type { Translations } from './english';

/** Loads a translation file, made by `scripts/translationFiles.ts`. A language without a file has no translations. */
export async function fetchTranslationsOrEmptyIf404(file: string): Promise<Translations> {
  try {
    const response = await fetch(file);
    return response.status === 404 ? {} : await response.json();
  } catch (error) {
    throw new ChunkLoadError(error, () => fetchTranslationsOrEmptyIf404(file));
  }
}
