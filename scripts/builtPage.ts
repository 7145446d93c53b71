import type { Plugin, Rollup } from 'vite';
import { sha256Integrity } from './builtFiles.ts';

/** Another server of this machine is for those who write a backend. In a frame without an address Firefox needs it, too. */
const anyHostSources = "'self' https: http://localhost:* data:";

/**
 * Only the app's own code runs, whatever finds its way into a page. Documents name pictures, films, requests and frames
 * of any host.
 */
const policy = {
  'default-src': "'self'",
  'script-src': "'self'",
  'worker-src': "'self' blob:",
  'object-src': "'none'",
  'base-uri': "'none'",
  'form-action': "'self'",
  'style-src': "'self' 'unsafe-inline'",
  'font-src': anyHostSources,
  'img-src': `${anyHostSources} blob:`,
  'media-src': `${anyHostSources} blob:`,
  'connect-src': `${anyHostSources} blob:`,
  'frame-src': `${anyHostSources} blob:`,
};

/** What every start needs first, with all that it can't run without. The browser asks for it at once. */
const preloadedChunks = ['start', 'opening'];

/** What each start runs, most of it at once. */
const startChunks = ['start', 'opening', 'screen'];

/** Adds to the built app's page what the development server could not live with. */
export function securityAndPreloadPlugin(): Plugin {
  return {
    name: 'built-page',
    apply: 'build',
    config: () => ({
      // Vite itself names no files to a part that has only one.
      build: {
        modulePreload: { polyfill: false, resolveDependencies: (file, needed) => [...new Set([file, ...needed])] },
      },
    }),
    transform: {
      // Vite lets these run each `import()` of the built app.
      filter: { id: /vite\/preload-helper/ },
      handler: () => `
        import { loadChunk } from '/src/platform/loadChunk.ts';
        export { loadChunk as __vitePreload };
        export const __vitePreloadThunk = (...part) => loadChunk(...part).then((use) => use?.());`,
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type !== 'chunk' || !startChunks.includes(file.name)) continue;
          // Chrome then compiles all of it beside the page, and not each function when the page first needs it.
          file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
        }
      },
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const [, ownScript = ''] = /<script>(.*?)<\/script>/s.exec(html) ?? [];
        const allowed = { ...policy, 'script-src': `${policy['script-src']} '${sha256Integrity(ownScript)}'` };
        const rules = Object.entries(allowed).map((rule) => rule.join(' '));
        const files = new Set<string>();
        for (const name of preloadedChunks) {
          const script = Object.values(bundle).find((file) => file.type === 'chunk' && file.name === name);
          if (script) collectWithImports(script.fileName, bundle, files);
        }
        // The first of them gets the connection that is open already.
        const preloads = [...files].map((file, place) => {
          const priority = place === 0 ? 'high' : 'low';
          return `<link rel="modulepreload" crossorigin href="/${file}" fetchpriority="${priority}" />`;
        });
        const policyTag = `<meta http-equiv="Content-Security-Policy" content="${rules.join('; ')}" />`;
        const charset = '<meta charset="utf-8" />';
        return html.replace(charset, () => [charset, policyTag, ...preloads].join('\n    '));
      },
    },
  };
}

/** The script, and all that it can't run without: browsers would look for those of an import only when that has come. */
function collectWithImports(file: string, bundle: Rollup.OutputBundle, found = new Set<string>()): ReadonlySet<string> {
  const script = bundle[file];
  if (script?.type !== 'chunk' || found.has(file)) return found;
  found.add(file);
  for (const needed of script.imports) collectWithImports(needed, bundle, found);
  return found;
}
