import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { slowNetwork } from './slowNetwork.mjs';

const rounds = 3;
const slowerProcessor = 6;

/**
 * How long the app takes until its first page answers a finger, at the first visit and at the second, on a cheap phone
 * with a poor connection. The same page as plain HTML, from the same server, is the measure.
 */
export async function startTimes(browser) {
  process.env.SHOP_DATABASE = ':memory:';
  const { startApp } = await import('../scripts/start.mjs');
  const folder = mkdtempSync(join(tmpdir(), 'start-'));
  const shop = await startApp({ port: 0, folder });
  const network = await slowNetwork(Number(new URL(shop.address).port));
  writeFileSync(join(folder, 'plain.html'), await plainPage(browser, shop.address));
  const times = { app: [[], []], plain: [[], []] };
  for (let round = 0; round < rounds; round++) {
    for (const [name, path] of [
      ['app', '/'],
      ['plain', '/plain.html'],
    ]) {
      const phone = await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });
      for (const visit of [0, 1]) times[name][visit].push(await timeOf(phone, network, path));
      await phone.close();
    }
  }
  network.close();
  await shop.close();
  rmSync(folder, { recursive: true });
  const visit = (which) => {
    const [app, plain] = [median(times.app[which]), median(times.plain[which])];
    return `${(app / plain).toFixed(2)} (${(app / 1000).toFixed(1)} s)`;
  };
  return `first visit ${visit(0)}, second visit ${visit(1)}`;
}

async function timeOf(phone, network, path) {
  const page = await phone.newPage();
  const tools = await phone.newCDPSession(page);
  await tools.send('Emulation.setCPUThrottlingRate', { rate: slowerProcessor });
  await page.addInitScript(watch);
  network.isSlow = true;
  await page.goto(network.address + path, { waitUntil: 'commit' });
  const time = await page.waitForFunction(() => window.usableAfter);
  const milliseconds = await time.jsonValue();
  // What the app keeps for the next visit, it keeps while the shopper looks around.
  network.isSlow = false;
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  if (path === '/') await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.waitForLoadState();
  await page.close();
  return milliseconds;
}

/** Runs in the page: looks whether a finger would meet the button of the first product. */
function watch() {
  const look = () => {
    const button = document.querySelector('button[aria-label^="Add "]');
    const { x, y, width, height } = button?.getBoundingClientRect() ?? {};
    if (button?.contains(document.elementFromPoint(x + width / 2, y + height / 2))) {
      window.usableAfter = performance.now();
    } else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

/** The app's first page as it stands on the screen, with its styles and without its scripts. */
async function plainPage(browser, address) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await page.goto(address);
  await page.getByRole('button', { name: /^Add / }).first().waitFor();
  await page.waitForLoadState('networkidle');
  const html = await page.evaluate(() => {
    const sheets = [...document.styleSheets, ...document.adoptedStyleSheets];
    const styles = sheets.flatMap(({ cssRules }) => [...cssRules]).map(({ cssText }) => cssText);
    for (const part of document.querySelectorAll('script, style, link[rel=stylesheet], link[rel=modulepreload]'))
      part.remove();
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles.join('\n') }));
    return `<!doctype html>${document.documentElement.outerHTML}`;
  });
  await page.close();
  return html;
}

function median(numbers) {
  return numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)];
}
