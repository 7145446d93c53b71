// npm run build: puts what is uploaded into `dist`. The gallery tells what a host does with it: /gallery/into-the-world.
import { pathToFileURL } from 'node:url';
import { ensurePackages, root } from './setup.mjs';

/** Builds the app as it is shipped. The gallery is built apart from it, so that the app doesn't grow by it. */
export async function buildApp(outDir) {
  const vite = await import('vite');
  await vite.build({ root, logLevel: 'warn', build: { outDir, emptyOutDir: true } });
  const gallery = { input: `${root}/gallery/index.html` };
  const beside = { outDir, emptyOutDir: false, copyPublicDir: false, license: false, rollupOptions: gallery };
  await vite.build({ root, logLevel: 'warn', build: beside });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  ensurePackages();
  await buildApp(`${root}/dist`);
}
