// Lets random shoppers mix paints, change their choices and order, on slow phones and a bad network, while their
// sessions expire. At the end, the screen, the shop, the orders and the shopper's choices must agree, or a message must
// have told the shopper about the difference. The shop was written only from the manual.
//
//   node tests/paintShop/walk.mjs
//
// Environment variables:
//   SEED=1 RUNS=8              choose the walks. The same seed gives the same shopper and the same network.
//   AT_ONCE=3                  the number of walks at the same time
//   LOG=1                      prints everything that happens
//   URL=http://localhost:5173  tests a running app instead of a new build
//   CHROMIUM=PATH              the browser
//
// `.cache/paintShop` gets the log of each walk, and a screenshot of each failed one. A failure is a fault in the app, in
// the manual, or in the shopper's expectations in `paintActions.mjs` and `cartActions.mjs`.
//
// `node tests/paintShop/shop.mjs` starts only the shop.
import { mkdirSync, writeFileSync } from 'node:fs';
import { chromium } from 'playwright';
import { createAppFileReader } from './app.mjs';
import { simulateShopper } from './shopper.mjs';

const { SEED = 1, RUNS = 8, AT_ONCE = 3, LOG, URL: address, CHROMIUM = '/usr/bin/chromium' } = process.env;
const logFolder = new URL('../../.cache/paintShop/', import.meta.url).pathname;
mkdirSync(logFolder, { recursive: true });

// Without this listener, a killed process would leave its browsers open. Playwright closes them when the process exits
// normally.
process.once('SIGTERM', () => process.exit(1));

const app = await createAppFileReader(address);
const seeds = Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED) + index);
let failureCount = 0;

async function runWalks() {
  for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
    const browser = await chromium.launch({ executablePath: CHROMIUM });
    const { faults, log, screenshot } = await simulateShopper({ seed, browser, app });
    await browser.close();
    writeFileSync(`${logFolder}${seed}.log`, log.join('\n'));
    if (screenshot) writeFileSync(`${logFolder}${seed}.png`, screenshot);
    if (faults.length) failureCount++;
    if (LOG) console.log(log.join('\n'));
    console.log(`${seed}: ${faults.join('\n    ') || 'fine'}`);
  }
}
await Promise.all(Array.from({ length: Number(AT_ONCE) }, runWalks));
console.log(`${RUNS} walks, ${failureCount} failed`);
process.exit(failureCount ? 1 : 0);
