// npm run bench: how long the app takes to draw, as ratios to what the browser itself needs. `npm run bench -- rows` runs one case.
import { gzipSync } from 'node:zlib';
import { ensureChromium, ensurePackages, root } from '../scripts/setup.mjs';
import { firstRows } from './firstRows.mjs';
import { lateFrames } from './scroll.mjs';
import { startTimes } from './start.mjs';

ensurePackages();
const executablePath = ensureChromium();
const vite = await import('vite');
const { chromium } = await import('playwright');

const outDir = `${root}/.cache/bench`;
await vite.build({
  root,
  logLevel: 'warn',
  build: { outDir, emptyOutDir: true, rollupOptions: { input: `${root}/bench/index.html` } },
});
// Only pages that share nothing with others have a clock that is finer than a tenth of a millisecond.
const headers = { 'cross-origin-opener-policy': 'same-origin', 'cross-origin-embedder-policy': 'require-corp' };
const server = await vite.preview({ root, logLevel: 'warn', build: { outDir }, preview: { port: 0, headers } });
const browser = await chromium.launch({ executablePath });

const page = await openPage();
const { names, lists } = await page.evaluate(() => ({ names: bench.names, lists: bench.lists }));
const cases = new Map([
  ...names.map((name) => [name, () => page.evaluate((which) => bench.run(which), name).then(short)]),
  ['first-rows', () => firstRows(openPage).then(short)],
  ...lists.map((name) => [name, () => lateFrames(browser, openPage, name)]),
  ['start', () => startTimes(browser)],
  ['script KB', firstPageScript],
]);
const asked = process.argv.slice(2);
for (const [name, run] of cases) {
  if (asked.length === 0 || asked.includes(name)) console.log(`${name} ${await run()}`);
}
await browser.close();
await server.close();
process.exit(0);

function short(ratio) {
  return ratio.toFixed(2);
}

/** In a window of its own, which has drawn nothing yet. */
async function openPage() {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  page.on('pageerror', (error) => console.error(error));
  await page.goto(new URL('bench/index.html', server.resolvedUrls.local[0]).href);
  return page;
}

/** The compressed size of all scripts that the app's first page loads. */
async function firstPageScript() {
  const { startApp } = await import('../scripts/start.mjs');
  const { close, address } = await startApp({ port: 0 });
  const visitor = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const sizes = [];
  visitor.on('response', (response) => {
    if (response.request().resourceType() === 'script')
      sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  await visitor.goto(address, { waitUntil: 'networkidle' });
  const total = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  await close();
  return Math.round(total / 1024);
}
