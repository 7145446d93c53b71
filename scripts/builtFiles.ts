import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const listFile = 'files.json';
const workerFile = 'service-worker.js';

/**
 * A Vite plugin that writes a list of the files that the service worker caches: the page and all code. The list
 * contains a hash for each file, with which browsers verify the file.
 *
 * The plugin also puts the hash of this list into the service worker. So the service worker's file changes with each
 * build, and browsers notice the update.
 */
export function fileHashesAndWorkerVersionPlugin(): Plugin {
  return {
    name: 'built-files',
    apply: 'build',
    writeBundle({ dir = 'dist' }, bundle) {
      const worker = bundle[workerFile];
      // The gallery is built separately and has no service worker, so it needs no list.
      if (worker?.type !== 'chunk') return;
      if (worker.imports.length > 0) throw new Error('The service worker must not load parts of the app.');
      const read = (file: string) => readFileSync(join(dir, file));
      const codeFiles = Object.keys(bundle).filter((file) => /^assets\/.*\.(js|css)$/.test(file));
      const hashes = Object.fromEntries(codeFiles.sort().map((file) => [`/${file}`, sha256Integrity(read(file))]));
      const list = JSON.stringify({ ...hashes, '/': sha256Integrity(read('index.html')) });
      const workerWithHash = `const build = "${sha256Integrity(list)}";\n${read(workerFile)}`;
      writeFileSync(join(dir, listFile), list);
      writeFileSync(join(dir, workerFile), workerWithHash);
    },
  };
}

/** Returns a hash in the format that the content security policy and `fetch` expect. */
export function sha256Integrity(content: string | Buffer): string {
  return `sha256-${createHash('sha256').update(content).digest('base64')}`;
}
