// npm start: the app with the sample backend, on one port. `npm run dev` also reloads the code as it changes.
import { createServer } from 'node:http';
import { pathToFileURL } from 'node:url';
import { buildApp } from './build.mjs';
import { ensurePackages, root } from './setup.mjs';

/** Serves the app with the sample backend: built anew or, for development, as Vite builds it while it goes. */
export async function startApp({ port, dev = false }) {
  // Whatever shop `.env.local` and `dist` are for, this is the sample.
  process.loadEnvFile(`${root}/.env`);
  const folder = `${root}/.cache/app`;
  if (!dev) await buildApp(folder);
  const vite = await import('vite');
  const server = createServer();
  const modules = await vite.createServer({
    root,
    appType: 'custom',
    logLevel: 'warn',
    server: { middlewareMode: true, ...(dev ? { hmr: { server } } : { hmr: false, ws: false, watch: null }) },
    // The usual one is for a copy of the app that is being developed meanwhile.
    ...(!dev && { cacheDir: `${root}/.cache/packages` }),
  });
  const { serve } = await modules.ssrLoadModule('/sample-backend/server.ts');
  await serve({ port, pages: process.env.SAMPLE_PAGES, app: dev ? modules : folder, server });
  return {
    address: `http://localhost:${server.address().port}`,
    async close() {
      server.closeAllConnections();
      server.close();
      await modules.close();
    },
  };
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  ensurePackages();
  const { address } = await startApp({ port: Number(process.env.PORT || 5173), dev: process.argv.includes('--dev') });
  console.log(`Zuvo Delivery: ${address}`);
}
