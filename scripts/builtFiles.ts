import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const list = 'files.json';
const worker = 'service-worker.js';

/**
 * Writes a list of the files that the service worker caches: the page and all code, with hashes by which browsers
 * verify them. The hash of the list is put into the service worker, so that its content changes with each build and
 * browsers notice the update.
 */
export function serviceWorkerFileListPlugin(): Plugin {
  return {
    name: 'built-files',
    apply: 'build',
    writeBundle({ dir = 'dist' }, bundle) {
      const code = bundle[worker];
      // The build of the gallery has no service worker.
      if (code?.type !== 'chunk') return;
      if (code.imports.length > 0) throw new Error('The service worker must not load parts of the app.');
      const read = (file: string) => readFileSync(join(dir, file));
      const cachedFiles = Object.keys(bundle).filter((file) => /^assets\/.*\.(js|css)$/.test(file));
      const files = Object.fromEntries(cachedFiles.sort().map((file) => [`/${file}`, sha256Integrity(read(file))]));
      writeFileSync(join(dir, list), JSON.stringify({ ...files, '/': sha256Integrity(read('index.html')) }));
      writeFileSync(join(dir, worker), `const build = "${sha256Integrity(read(list))}";\n${read(worker)}`);
    },
  };
}

/** Returns a hash in the format that the content security policy and `fetch` expect. */
export function sha256Integrity(content: string | Buffer): string {
  return `sha256-${createHash('sha256').update(content).digest('base64')}`;
}
