import type { Plugin, Rollup } from 'vite';
import { sha256Integrity } from './builtFiles.ts';

/**
 * Sources from which pages may load. `http://localhost:*` is for developers who run a backend on their own machine.
 * Firefox also needs it for frames without a URL, if the app itself runs on that machine.
 */
const anyHostSources = "'self' https: http://localhost:* data:";

/**
 * The content security policy. Only the app's own code may run, even if somebody manages to put a script into a page.
 * Pictures, videos, requests and frames can come from any host, because the shop's documents name them.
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

/**
 * The chunks without which the app can't start. The page tells the browser to load them at once, together with
 * everything that they import.
 */
const preloadedChunks = ['start', 'opening'];

/** The chunks that run at each start. */
const startChunks = ['start', 'opening', 'screen'];

/**
 * Adds the content security policy and preload links to the HTML of the built app. The development server would not
 * work with that policy.
 */
export function securityAndPreloadPlugin(): Plugin {
  return {
    name: 'built-page',
    apply: 'build',
    config: () => ({
      // By default, Vite doesn't pass on the file of a dynamic import that has no other dependencies. `loadChunk` needs
      // it in any case.
      build: {
        modulePreload: { polyfill: false, resolveDependencies: (file, needed) => [...new Set([file, ...needed])] },
      },
    }),
    transform: {
      // Replaces the function with which Vite runs each `import()` in the built app.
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
          // This comment makes Chrome compile all functions in a background thread. Otherwise each function is compiled
          // when the page first calls it.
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
        // The first file has a higher priority, because it uses the connection that is already open.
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

/**
 * Returns a script with everything that it imports. Without this list, the browser would discover each import only
 * after loading the script that contains it.
 */
function collectWithImports(file: string, bundle: Rollup.OutputBundle, found = new Set<string>()): ReadonlySet<string> {
  const script = bundle[file];
  if (script?.type !== 'chunk' || found.has(file)) return found;
  found.add(file);
  for (const needed of script.imports) collectWithImports(needed, bundle, found);
  return found;
}
