// npm start: the app with the sample backend, on one port. `npm run dev` also reloads the code as it changes.
import { pathToFileURL } from 'node:url';
import { ensurePackages, root } from './setup.mjs';

/** Builds the app into a folder (or, for development, lets Vite build it as it goes) and serves it with the sample backend. */
export async function startApp({ port, dev = false, pages = process.env.SAMPLE_PAGES, folder = `${root}/dist` }) {
  const vite = await import('vite');
  if (!dev) await build(vite, folder);
  const modules = await vite.createServer({
    root,
    appType: 'custom',
    logLevel: 'warn',
    server: { middlewareMode: true, ...(dev ? {} : { hmr: false, ws: false, watch: null }) },
  });
  const { serve } = await modules.ssrLoadModule('/sample-backend/server.ts');
  const server = await serve({ port, pages, app: dev ? modules : folder });
  return {
    address: `http://localhost:${server.address().port}`,
    async close() {
      server.closeAllConnections();
      server.close();
      await modules.close();
    },
  };
}

/** The gallery is built apart from the app, which must not grow by it. */
async function build(vite, outDir) {
  await vite.build({ root, logLevel: 'warn', build: { outDir, emptyOutDir: true } });
  const gallery = { input: `${root}/gallery/index.html` };
  const beside = { outDir, emptyOutDir: false, copyPublicDir: false, manifest: false, rollupOptions: gallery };
  await vite.build({ root, logLevel: 'warn', build: beside });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  ensurePackages();
  const { address } = await startApp({ port: Number(process.env.PORT || 5173), dev: process.argv.includes('--dev') });
  console.log(`Zuvo Delivery: ${address}`);
}
