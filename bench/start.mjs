import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { root } from '../scripts/setup.mjs';
import { quietProfile } from './quietPage.mjs';
import { slowNetwork } from './slowNetwork.mjs';

const rounds = 3;
const slowerProcessor = 6;
const screen = { width: 390, height: 844 };
/** So long a shopper looks around at the first visit, in milliseconds. Meanwhile the app keeps what the next one needs. */
const lookingAround = 10_000;

/**
 * How long the app takes until its first page answers a finger, at the first visit and at the second, on a cheap phone
 * with a poor connection. The same page as plain HTML, from the same server, is the measure.
 */
export async function startTimes(browser) {
  Object.assign(process.env, { SHOP_DATABASE: ':memory:', SHOP_QUIET: 'true' });
  const { startApp } = await import('../scripts/start.mjs');
  const shop = await startApp({ port: 0 });
  writeFileSync(join(root, 'dist', 'plain.html'), await plainPage(browser, shop.address));
  const network = await slowNetwork(Number(new URL(shop.address).port));
  const times = { '/': [[], []], '/plain.html': [[], []] };
  for (let round = 0; round < rounds; round++) {
    for (const [path, visits] of Object.entries(times)) {
      const phone = await quietProfile(browser);
      for (const visit of visits) visit.push(await timeOf(phone, network, path));
      await phone.close();
    }
  }
  network.close();
  await shop.close();
  const visits = [0, 1].map((visit) => {
    const [app, plain] = Object.values(times).map((both) => median(both[visit]));
    return `${(app / plain).toFixed(2)} (${(app / 1000).toFixed(1)} s)`;
  });
  return `first visit ${visits[0]}, second visit ${visits[1]}`;
}

async function timeOf(phone, network, path) {
  const page = await phone.openPage(screen);
  await page.send('Emulation.setCPUThrottlingRate', { rate: slowerProcessor });
  await page.send('Page.enable');
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: `window.usable = (${usable})()` });
  network.isSlow = true;
  await page.send('Page.navigate', { url: network.address + path });
  const time = await page.evaluate('window.usable');
  network.isSlow = false;
  await page.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  if (path === '/') {
    await page.evaluate('navigator.serviceWorker.ready.then(() => undefined)');
    await wait(lookingAround);
  }
  await page.close();
  return time;
}

/** Runs in the page: ends when a finger would meet the button of the first product, with the time since the start. */
function usable() {
  return new Promise((resolve) => {
    const look = () => {
      const button = document.querySelector('button[aria-label^="Add "]');
      const { x, y, width, height } = button?.getBoundingClientRect() ?? {};
      if (button?.contains(document.elementFromPoint(x + width / 2, y + height / 2))) resolve(performance.now());
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}

/** The app's first page as it stands on the screen, with its styles and without its scripts. */
async function plainPage(browser, address) {
  const page = await browser.newPage({ viewport: screen });
  await page.goto(address);
  await page.getByRole('button', { name: /^Add / }).first().click({ trial: true });
  const html = await page.evaluate(() => {
    const sheets = [...document.styleSheets, ...document.adoptedStyleSheets];
    const styles = sheets.flatMap(({ cssRules }) => [...cssRules]).map(({ cssText }) => cssText);
    for (const part of document.querySelectorAll('script, style, link[rel*=preload], link[rel=stylesheet], #splash')) {
      part.remove();
    }
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles.join('\n') }));
    return `<!doctype html>${document.documentElement.outerHTML}`;
  });
  await page.close();
  return html;
}

function median(numbers) {
  return numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)];
}
