import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import type { Reporter } from 'vitest/node';
import app from './package.json' with { type: 'json' };
import { sendMapTile } from './sample-backend/map/tiles.ts';
import { sendStaticFile } from './sample-backend/pictures.ts';
import { serveAndCopyIconsPlugin } from './scripts/assets/icons.ts';
import { serviceWorkerFileHashesPlugin } from './scripts/builtFiles.ts';
import { builtPagePlugins } from './scripts/builtPage.ts';
import { devStylesForOldBrowsersPlugin } from './scripts/olderStyles.ts';
import { importRecordCommentsPlugin } from './scripts/tableComments.ts';
import { translationFilesPlugin } from './scripts/translationFiles.ts';
import { importExportedKeysPlugin } from './scripts/typeNames.ts';

/** Component tests have no backend, but their examples show its pictures, its web pages and its map. */
const sampleFiles: Plugin = {
  name: 'sample-files',
  configureServer({ middlewares }) {
    middlewares.use('/api/map', ({ url = '' }, response) => sendMapTile(url, response));
    middlewares.use('/api', ({ url = '' }, response) => sendStaticFile(url, response));
  },
};

/** Whether the tests run once, as `npm test` does, and don't follow changes of the code. */
const runsOnce = process.argv.includes('run') && !process.argv.some((word) => /^(-w|--watch)$/.test(word));

/** The browser that tests open, unless `npm test` or somebody else names one. */
const { CHROMIUM = '/usr/bin/chromium' } = process.env;

/** With `--retry` a test that fails at first may pass after all. What was wrong then is still to be read. */
const firstFailures: Reporter = {
  onTestCaseResult(test) {
    const errors = test.result().errors?.map(({ stack }) => stack) ?? [];
    if (test.diagnostic()?.flaky) console.warn(['Only the second try passed:', test.fullName, ...errors].join('\n'));
  },
};

// Tests open the sample shop, whatever shop `.env.local` is for.
if (process.env.VITEST) process.loadEnvFile(`${import.meta.dirname}/.env`);

export const browserTests = {
  extends: true,
  // Each file of tests loads hundreds of files. Those that can't change are asked for only once in each tab.
  server: { headers: runsOnce ? { 'Cache-Control': 'max-age=3600' } : {} },
  test: {
    name: 'browser',
    include: ['**/*.browser.test.{ts,tsx}'],
    exclude: ['node_modules/**'],
    setupFiles: ['tests/emptyBrowser.ts'],
    browser: {
      enabled: true,
      headless: true,
      screenshotFailures: false,
      provider: playwright({ launchOptions: { executablePath: CHROMIUM } }),
      instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
    },
  },
} satisfies TestProjectInlineConfiguration;

export default defineConfig({
  plugins: [
    react(),
    builtPagePlugins,
    serviceWorkerFileHashesPlugin(),
    translationFilesPlugin(),
    importExportedKeysPlugin(),
    importRecordCommentsPlugin(),
    serveAndCopyIconsPlugin(),
    devStylesForOldBrowsersPlugin(app.browserslist),
    sampleFiles,
  ],
  publicDir: 'assets',
  build: {
    target: app.browserslist.map((browser) => browser.replace(' ', '')),
    reportCompressedSize: false,
    // The gallery comes in one file.
    chunkSizeWarningLimit: 1500,
    // For the app's page /licenses.
    license: { fileName: 'licenses.json' },
    rollupOptions: {
      // The gallery has at once what the app loads later. How long the build takes is nobody's trouble.
      checks: { ineffectiveDynamicImport: false, bundlerTimings: false },
      input: { start: 'index.html', 'service-worker': 'src/app/serviceWorker.ts' },
      // What the service worker shares with the app is written into both, so that it doesn't load the app.
      optimization: { inlineConst: { mode: 'all' } },
      output: {
        entryFileNames: ({ name }) => (name === 'service-worker' ? '[name].js' : 'assets/[name]-[hash].js'),
        // The first page loads three files: one asks for the configuration, one for the page, and one draws it. Left
        // alone, its code would come in twenty, which compress worse.
        codeSplitting: {
          groups: [
            { name: 'start', test: /^(?!.*serviceWorker)/, tags: ['$initial'] },
            { name: 'opening', test: /\/app\/(createApp|firstPage)\.ts$/ },
            { name: 'screen', test: /\/(app\/screen|components\/firstPage)\.tsx?$/ },
          ],
        },
      },
    },
  },
  test: {
    // The sample shop of the tests begins empty and leaves nothing behind.
    env: { SHOP_DATABASE: ':memory:', SHOP_QUIET: 'true', CHROMIUM },
    // On a busy machine all takes its time: parts that load when first needed, and the whole app.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    browser: { connectTimeout: 120_000 },
    reporters: ['default', firstFailures],
    // Tests wait with `expect.poll`, so that this holds for all of them.
    expect: { poll: { timeout: 20_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['**/*.{browser,e2e}.test.*', 'node_modules/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'app',
          include: ['tests/*.e2e.test.ts'],
          globalSetup: 'tests/buildApp.ts',
          // Each of these files has a browser of its own, some as slow as a cheap phone. They come last, a few at a time.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
        },
      },
      browserTests,
    ],
  },
});
