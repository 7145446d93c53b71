// npm run bench: measures how fast the app is, mostly relative to plain HTML or hand-written code with the same result.
// `npm run bench -- rows` runs a single benchmark.
import { findOrInstallChromiumOrExit, installPackagesIfOutdatedOrExit, root } from '../scripts/setup.mjs';
import { measureRowDrawingRatioToHtml } from './firstDrawing.mjs';
import { measureLongListSpeedVersusHtml } from './longLists.mjs';
import { compareStartTimesWithPlainHtml, measureGzippedStartScriptsKb } from './measureStart.mjs';

installPackagesIfOutdatedOrExit();
Object.assign(process.env, { SHOP_DATABASE: ':memory:', SHOP_QUIET: 'true' });
const executablePath = findOrInstallChromiumOrExit();
const vite = await import('vite');
const { chromium } = await import('playwright');

const outDir = `${root}/.cache/bench`;
await vite.build({
  root,
  logLevel: 'warn',
  build: { outDir, emptyOutDir: true, rollupOptions: { input: `${root}/bench/index.html` } },
});
// These headers isolate the page from other websites. Browsers only give isolated pages a clock that is more precise
// than 0.1 ms.
const headers = { 'cross-origin-opener-policy': 'same-origin', 'cross-origin-embedder-policy': 'require-corp' };
const server = await vite.preview({ root, logLevel: 'warn', build: { outDir }, preview: { port: 0, headers } });
const browser = await chromium.launch({ executablePath });
let shop;

const names = await runInNewPage(() => bench.names);
const benchmarks = new Map([
  ...names.map((name) => [name, () => runInNewPage((which) => bench.run(which), name).then(formatRatio)]),
  ['first-rows', () => measureRowDrawingRatioToHtml(openPage).then(formatRatio)],
  ['list', () => measureLongListSpeedVersusHtml(openPage)],
  ['start', async () => compareStartTimesWithPlainHtml(browser, await startShop(), executablePath)],
  ['script KB', async () => measureGzippedStartScriptsKb(browser, await startShop())],
]);
const selectedNames = process.argv.slice(2);
const unknownName = selectedNames.find((name) => !benchmarks.has(name));
if (unknownName) throw new Error(`There is no benchmark "${unknownName}", but ${[...benchmarks.keys()].join(', ')}.`);
for (const [name, run] of benchmarks) {
  if (selectedNames.length === 0 || selectedNames.includes(name)) console.log(`${name} ${await run()}`);
}
await browser.close();
await server.close();
process.exit(0);

function formatRatio(ratio) {
  return ratio.toFixed(2);
}

/** Runs a function in a new window of the browser, and returns its result. */
async function runInNewPage(run, ...values) {
  const page = await openPage();
  const result = await page.evaluate(run, ...values);
  await page.close();
  return result;
}

/**
 * Opens a new window that has not drawn anything yet. An error in the page ends the benchmark, because the benchmark
 * could otherwise wait forever for a result.
 */
async function openPage() {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  page.on('pageerror', (error) => {
    throw error;
  });
  await page.goto(new URL('bench/index.html', server.resolvedUrls.local[0]).href);
  return page;
}

/**
 * Returns the URL of the app with the sample shop. The first call builds the app and starts a server, and later calls use
 * the same server.
 */
async function startShop() {
  const { startApp } = await import('../scripts/start.mjs');
  shop ??= startApp({ port: 0 });
  return (await shop).address;
}
