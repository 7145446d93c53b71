import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const list = 'files.json';
const worker = 'service-worker.js';

/**
 * Lists what the service worker keeps of a build: the page and all code, each with a hash of its content, by which
 * browsers check what they fetch. The worker begins with the hash of the list, so that each build has another one.
 */
export function serviceWorkerFileListPlugin(): Plugin {
  return {
    name: 'built-files',
    apply: 'build',
    writeBundle({ dir = 'dist' }, bundle) {
      const code = bundle[worker];
      // The gallery is built beside the app.
      if (code?.type !== 'chunk') return;
      if (code.imports.length > 0) throw new Error('The service worker must not load parts of the app.');
      const read = (file: string) => readFileSync(join(dir, file));
      const kept = Object.keys(bundle).filter((file) => /^assets\/.*\.(js|css)$/.test(file));
      const files = Object.fromEntries(kept.sort().map((file) => [`/${file}`, sha256Integrity(read(file))]));
      writeFileSync(join(dir, list), JSON.stringify({ ...files, '/': sha256Integrity(read('index.html')) }));
      writeFileSync(join(dir, worker), `const build = "${sha256Integrity(read(list))}";\n${read(worker)}`);
    },
  };
}

/** As the content security policy and `fetch` take it. */
export function sha256Integrity(content: string | Buffer): string {
  return `sha256-${createHash('sha256').update(content).digest('base64')}`;
}
