// npm start: starts the app with the sample backend on one port. `npm run dev` also reloads the app when code changes.
import { createServer } from 'node:http';
import { pathToFileURL } from 'node:url';
import { buildAppAndGallery } from './build.mjs';
import { installPackagesIfOutdatedOrExit, root } from './setup.mjs';

const builtApp = `${root}/.cache/app`;

/**
 * Starts a server for the app and the sample backend. The app is built first, or compiled on request if `dev` is set.
 */
export async function startApp({ port, dev = false }) {
  // Uses the settings of the sample shop, even if `.env.local` contains those of another shop.
  process.loadEnvFile(`${root}/.env`);
  if (!dev) await buildAppAndGallery(builtApp);
  const server = createServer();
  const compiler = await createCompiler(server, dev);
  const { startServer } = await compiler.ssrLoadModule('/sample-backend/server.ts');
  await startServer({ port, pagesFolder: process.env.SAMPLE_PAGES, app: dev ? compiler : builtApp, server });
  return {
    address: `http://localhost:${server.address().port}`,
    async close() {
      server.closeAllConnections();
      server.close();
      await compiler.close();
    },
  };
}

/** Creates a Vite server, which compiles the backend and, if `dev` is set, also the app after each change. */
async function createCompiler(server, dev) {
  const vite = await import('vite');
  const developmentOptions = { server: { middlewareMode: true, hmr: { server } } };
  const backendOptions = {
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    // A separate cache, because a development server that runs at the same time uses the default one.
    cacheDir: `${root}/.cache/packages`,
  };
  const options = dev ? developmentOptions : backendOptions;
  return vite.createServer({ root, appType: 'custom', logLevel: 'warn', ...options });
}

const help = `
npm start starts the app with the sample shop. npm run dev also reloads the app when code changes.

Sign in as alex@zuvo.example with the password "delivery". The account
carla@zuvo.example has the same password, and works only in Colombia.

Settings are environment variables: PORT=8080 npm start

npm start and npm run dev
  PORT           port of the server (5173)
  SAMPLE_PAGES   folder with your own page documents: the page in NAME.json has the path /NAME
  SHOP_DATABASE  file with the shop's accounts, carts and orders (.cache/shop.db)
  SHOP_CLOCK     time at which the shop's clock starts, such as 2026-12-31T23:34.
                 The shop is open from 8:00 to 23:00.
  SHOP_QUIET     with "true", shoppers aren't asked whether the app may track them

npm test, npm run search, npm run bench and npm run screenshots
  CHROMIUM       path of the browser

npm run search
  SEED           first seed (random)
  RUNS           number of seeds (100 in browsers, 2000 without one)
  AT_ONCE        number of browsers or processes that run at the same time (one for each core)
  KIND           the only kind of shopper in src/app/shoppers/shopperKinds.ts that plays (all)

To see how a page copes with a bad backend, add "answer" to its URL:
  http://localhost:5173/product?id=cola&answer=slow
    slow       the response takes three seconds
    never      there is no response
    error      status 500
    page       a web page instead of JSON
    broken     half a document
    signedOut  status 401
To break other requests, name a part of their path. This URL breaks two services, and repairs all others:
  http://localhost:5173/api/faults?flags=never&token=error`;

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  if (process.argv.includes('--help')) {
    console.log(help.trim());
    process.exit();
  }
  installPackagesIfOutdatedOrExit();
  const { address } = await startApp({ port: Number(process.env.PORT || 5173), dev: process.argv.includes('--dev') });
  console.log(`Zuvo Delivery: ${address}`);
}
