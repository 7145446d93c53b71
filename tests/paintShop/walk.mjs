// Random shoppers mix paints, change their minds and order, on slow phones and a bad network, and their sign-ins end in the middle.
// When all is quiet, the finger, the screen, what the page has calculated, the shop and each order must agree, or a sentence
// has told what is different. The shop was written from the manual alone.
//
//   node tests/paintShop/walk.mjs
//
// SEED=1 RUNS=8 AT_ONCE=3 choose the walks: the same seed makes the same shopper and the same network. LOG=1 prints all of each walk.
// URL=http://localhost:5173 takes the app from there; else it is built. CHROMIUM=PATH is another browser.
// `.cache/paintShop` has the log of each walk, and a picture of the end of those with a disagreement: that is the app's fault,
// the manual's, or the model's in `paintActions.mjs` and `cartActions.mjs`. `node tests/paintShop/shop.mjs` only opens the shop.
import { mkdirSync, writeFileSync } from 'node:fs';
import { chromium } from 'playwright';
import { createAppFileReader } from './app.mjs';
import { simulateShopper } from './shopper.mjs';

const { SEED = 1, RUNS = 8, AT_ONCE = 3, LOG, URL: address, CHROMIUM = '/usr/bin/chromium' } = process.env;
const kept = new URL('../../.cache/paintShop/', import.meta.url).pathname;
mkdirSync(kept, { recursive: true });

// Playwright only closes its browsers then.
process.once('SIGTERM', () => process.exit(1));

const app = await createAppFileReader(address);
const seeds = Array.from({ length: Number(RUNS) }, (_, nth) => Number(SEED) + nth);
let disagreements = 0;

async function runWalks() {
  for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
    const browser = await chromium.launch({ executablePath: CHROMIUM });
    const { faults, log, picture } = await simulateShopper({ seed, browser, app });
    await browser.close();
    writeFileSync(`${kept}${seed}.log`, log.join('\n'));
    if (picture) writeFileSync(`${kept}${seed}.png`, picture);
    if (faults.length) disagreements++;
    if (LOG) console.log(log.join('\n'));
    console.log(`${seed}: ${faults.join('\n    ') || 'fine'}`);
  }
}
await Promise.all(Array.from({ length: Number(AT_ONCE) }, runWalks));
console.log(`${RUNS} walks, ${disagreements} with a disagreement`);
process.exit(disagreements ? 1 : 0);
