import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import type { Reporter } from 'vitest/node';
import app from './package.json' with { type: 'json' };
import { drawAndSendMapTile } from './sample-backend/map/tiles.ts';
import { sendStaticFile } from './sample-backend/pictures.ts';
import { importPavoIconSvgPathsPlugin, serveAndCopyIconsPlugin } from './scripts/assets/icons.ts';
import { fileHashesAndWorkerVersionPlugin } from './scripts/builtFiles.ts';
import { builtPagePlugins } from './scripts/builtPage.ts';
import { devStylesForOldBrowsersPlugin } from './scripts/olderStyles.ts';
import { importRecordDocCommentsPlugin } from './scripts/tableComments.ts';
import { translationFilesPlugin } from './scripts/translationFiles.ts';
import { importObjectAsKeyListPlugin } from './scripts/typeNames.ts';

/** Component tests have no backend. This plugin serves the pictures, web pages and maps that their examples show. */
const sampleFiles: Plugin = {
  name: 'sample-files',
  configureServer({ middlewares }) {
    middlewares.use('/api/map', ({ url = '' }, response) => drawAndSendMapTile(url, response));
    middlewares.use('/api', ({ url = '' }, response) => sendStaticFile(url, response));
  },
};

/** Whether the tests run only once, and not again after each change of the code. */
const runsOnce = process.argv.includes('run') && !process.argv.some((word) => /^(-w|--watch)$/.test(word));

/** The path of the browser for tests. `npm test` and developers can set another one. */
const { CHROMIUM = '/usr/bin/chromium' } = process.env;

/**
 * With `--retry`, a test that has failed may pass at the second attempt. This reporter prints the errors of the first
 * one.
 */
const firstFailures: Reporter = {
  onTestCaseResult(test) {
    const errors = test.result().errors?.map(({ stack }) => stack) ?? [];
    if (test.diagnostic()?.flaky) console.warn(['Only the second try passed:', test.fullName, ...errors].join('\n'));
  },
};

// Tests use the sample shop, even if `.env.local` contains the settings of another shop.
if (process.env.VITEST) process.loadEnvFile(`${import.meta.dirname}/.env`);

export const browserTests = {
  extends: true,
  // Each test file loads hundreds of files. If the code can't change during the run, each tab requests them only once.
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
    fileHashesAndWorkerVersionPlugin(),
    translationFilesPlugin(),
    importObjectAsKeyListPlugin(),
    importRecordDocCommentsPlugin(),
    importPavoIconSvgPathsPlugin(),
    serveAndCopyIconsPlugin(),
    devStylesForOldBrowsersPlugin(app.browserslist),
    sampleFiles,
  ],
  publicDir: 'assets',
  build: {
    target: app.browserslist.map((browser) => browser.replace(' ', '')),
    reportCompressedSize: false,
    // The gallery is built into a single large file.
    chunkSizeWarningLimit: 1500,
    // The app's page /licenses shows this file.
    license: { fileName: 'licenses.json' },
    rollupOptions: {
      // Suppresses warnings about dynamic imports of code that the gallery also imports directly, and about a slow
      // build.
      checks: { ineffectiveDynamicImport: false, bundlerTimings: false },
      input: { start: 'index.html', 'service-worker': 'src/app/serviceWorker.ts' },
      // Copies the constants that the service worker shares with the app into both, so that it doesn't load the app's
      // scripts.
      optimization: { inlineConst: { mode: 'all' } },
      output: {
        entryFileNames: ({ name }) => (name === 'service-worker' ? '[name].js' : 'assets/[name]-[hash].js'),
        // Without these groups, the first page would load twenty files, which compress worse than three: one requests
        // the configuration, one requests the page, and one draws it.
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
    // The sample shop of the tests starts with an empty database, which is never saved.
    env: { SHOP_DATABASE: ':memory:', SHOP_QUIET: 'true', CHROMIUM },
    // On a busy machine, starting the app and loading its later parts can take long.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    browser: { connectTimeout: 120_000 },
    reporters: ['default', firstFailures],
    // How long tests wait with `expect.poll`.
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
          // Each of these test files opens a browser of its own, some with a slowed-down processor. So these files run
          // last, and only a few at a time.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
        },
      },
      browserTests,
    ],
  },
});
