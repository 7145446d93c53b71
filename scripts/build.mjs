// npm run build: builds the app and the gallery into `dist`, ready for upload. The gallery page /gallery/into-the-world
// explains how to configure the web server.
import { pathToFileURL } from 'node:url';
import { installPackagesIfOutdatedOrExit, root } from './setup.mjs';

/**
 * Builds the app for production, and then the gallery. With a build of its own, the gallery doesn't make the app's
 * files larger.
 */
export async function buildAppAndGallery(outDir) {
  const vite = await import('vite');
  await vite.build({ root, logLevel: 'warn', build: { outDir, emptyOutDir: true } });
  const gallery = { input: `${root}/gallery/index.html` };
  const beside = { outDir, emptyOutDir: false, copyPublicDir: false, license: false, rollupOptions: gallery };
  await vite.build({ root, logLevel: 'warn', build: beside });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  installPackagesIfOutdatedOrExit();
  await buildAppAndGallery(`${root}/dist`);
}
