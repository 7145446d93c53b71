import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';
import { translations } from '../src/platform/texts/translations.ts';

/**
 * Creates a file with translations for each language, so that shoppers only load their own: "pt.json" contains the
 * texts of "pt", "pt_BR" and "pt_PT". The name of the folder contains a hash of all translations, so that browsers can
 * cache the files for a long time.
 */
export function translationFilesPlugin(): Plugin {
  const hash = createHash('sha256').update(JSON.stringify(translations)).digest('hex').slice(0, 8);
  const folder = `assets/translations-${hash}`;
  const contents = new Map<string, string>();
  for (const language of new Set(Object.keys(translations).map(removeCountry))) {
    const variants = Object.entries(translations).filter(([name]) => removeCountry(name) === language);
    contents.set(`${folder}/${language}.json`, JSON.stringify(Object.fromEntries(variants)));
  }
  return {
    name: 'translation-files',
    config: () => ({ define: { 'import.meta.env.TRANSLATIONS': JSON.stringify(`/${folder}`) } }),
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        const content = contents.get(request.url?.slice(1) ?? '');
        if (content === undefined) next();
        else response.setHeader('content-type', 'application/json').end(content);
      });
    },
    generateBundle() {
      for (const [fileName, source] of contents) this.emitFile({ type: 'asset', fileName, source });
    },
  };
}

/** Returns the language of a translation: "pt" for "pt_BR". */
function removeCountry(name: string): string {
  return name.replace(/_.*/, '');
}
