// npm run bench: how long the app takes to draw, as ratios to what the browser itself needs. `npm run bench -- rows` runs one case.
import { gzipSync } from 'node:zlib';
import { ensureChromium, ensurePackages, root } from '../scripts/setup.mjs';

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
const server = await vite.preview({ root, logLevel: 'warn', build: { outDir }, preview: { port: 0 } });
const browser = await chromium.launch({ executablePath });

const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
page.on('pageerror', (error) => console.error(error));
await page.goto(new URL('bench/index.html', server.resolvedUrls.local[0]).href);
const names = await page.evaluate(() => globalThis.bench.names);
const asked = process.argv.slice(2);
for (const name of names) {
  if (asked.length > 0 && !asked.includes(name)) continue;
  const ratio = await page.evaluate((which) => globalThis.bench.run(which), name);
  console.log(`${name} ${ratio.toFixed(2)}`);
}
if (asked.length === 0) console.log(`script KB ${await firstPageScript()}`);
await browser.close();
await server.close();
process.exit(0);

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
