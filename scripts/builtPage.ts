import type { Plugin, Rollup } from 'vite';
import { sha256Integrity } from './builtFiles.ts';

/**
 * Sources from which pages may load content. `http://localhost:*` is for developers who run a backend on their own
 * machine. Firefox also needs this entry for frames without a URL if the app itself runs on localhost.
 */
const anyHostSources = "'self' https: http://localhost:* data:";

/**
 * The content security policy. Only the app's own scripts may run, so a script that somebody injects into a page is
 * blocked. Pictures, videos, requests and frames may come from any host, because the shop's documents can contain URLs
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

/**
 * The chunks without which the app can't start. The page tells the browser to load them at once, together with all
 * files that they import.
 */
const preloadedChunks = ['start', 'opening'];

/** The chunks that run at each start. */
const startChunks = ['start', 'opening', 'screen'];

/**
 * Plugins that only run when the app is built. One of them adds a content security policy, with which the development
 * server would not work.
 */
export const builtPagePlugins: Plugin[] = [
  {
    name: 'policy-and-preload-links',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const charset = '<meta charset="utf-8" />';
        const tags = [charset, createPolicyTag(html), ...createPreloadLinks(bundle)];
        return html.replace(charset, () => tags.join('\n    '));
      },
    },
  },
  {
    // Makes `src/platform/loadChunk.ts` run each `import()`, so that failed downloads can be repeated.
    name: 'import-with-retries',
    apply: 'build',
    transform: { filter: { id: /vite\/preload-helper/ }, handler: () => preloadHelper },
    config: () => ({
      // `loadChunk.ts` fetches the files that Vite lists for an `import()`. By default, this list is empty if the
      // imported file has no dependencies, so the imported file itself is added here.
      build: {
        modulePreload: { polyfill: false, resolveDependencies: (file, needed) => [...new Set([file, ...needed])] },
      },
    }),
  },
  {
    name: 'early-compilation',
    apply: 'build',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        for (const file of Object.values(bundle))
          if (file.type === 'chunk' && startChunks.includes(file.name)) file.code = earlyCompilationHint + file.code;
      },
    },
  },
];

/**
 * With this comment at the top of a script, Chrome compiles all functions of the script in a background thread. Without
 * the comment, Chrome compiles each function when the page first calls it, which delays the start.
 */
const earlyCompilationHint = '//# allFunctionsCalledOnLoad\n';

/** Replaces the function with which Vite runs each `import()` in the built app. */
const preloadHelper = `
  import { loadChunk } from '/src/platform/loadChunk.ts';
  export { loadChunk as __vitePreload };
  export const __vitePreloadThunk = (...part) => loadChunk(...part).then((use) => use?.());`;

/** Returns the tag with the content security policy, which allows the script within the page by its hash. */
function createPolicyTag(html: string): string {
  const [, inlineScript = ''] = /<script>(.*?)<\/script>/s.exec(html) ?? [];
  const scriptSources = `${policy['script-src']} '${sha256Integrity(inlineScript)}'`;
  const rules = Object.entries({ ...policy, 'script-src': scriptSources }).map((rule) => rule.join(' '));
  return `<meta http-equiv="Content-Security-Policy" content="${rules.join('; ')}" />`;
}

/**
 * Returns links for the preloaded chunks and everything that they import. Without these links, the browser would
 * discover each import only after loading the script that contains it.
 */
function createPreloadLinks(bundle: Rollup.OutputBundle): readonly string[] {
  const files = new Set<string>();
  for (const name of preloadedChunks) {
    const chunk = Object.values(bundle).find((file) => file.type === 'chunk' && file.name === name);
    if (chunk) addWithImports(chunk.fileName, bundle, files);
  }
  return [...files].map((file, index) => {
    // Only the first file gets a high priority, so that the browser requests it first, over the connection that is
    // already open for the page.
    const priority = index === 0 ? 'high' : 'low';
    return `<link rel="modulepreload" crossorigin href="/${file}" fetchpriority="${priority}" />`;
  });
}

/** Adds a script and everything that it imports to `files`. */
function addWithImports(fileName: string, bundle: Rollup.OutputBundle, files: Set<string>): void {
  const chunk = bundle[fileName];
  if (chunk?.type !== 'chunk' || files.has(fileName)) return;
  files.add(fileName);
  for (const importedFile of chunk.imports) addWithImports(importedFile, bundle, files);
}
