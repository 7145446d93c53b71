import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { root } from '../scripts/setup.mjs';
import { startBrowserLikePhone } from './startBrowserLikePhone.mjs';
import { startSlowProxy } from './startSlowProxy.mjs';

const rounds = 3;
const processorSlowdown = 6;
const screen = { width: 390, height: 844 };
/** So long after it has kept itself the app goes on preparing the next visit, in milliseconds. */
const preparationMs = 3000;

/**
 * How long the app takes until its first page answers a finger, at the first visit and at the second, on a cheap phone
 * with a poor connection. The same page as plain HTML, from the same server, is the measure. Only in other languages than
 * English the app also loads its own texts.
 */
export async function measureStartTimes(browser, address, executablePath) {
  writeFileSync(join(root, '.cache', 'app', 'plain.html'), await plainPage(browser, address));
  const times = [];
  for (let round = 0; round < rounds; round++) {
    // Side by side, so that a busy machine slows all of them.
    const starts = [
      ['/', 'en-US'],
      ['/', 'es-CO'],
      ['/plain.html', 'en-US'],
    ];
    times.push(await Promise.all(starts.map((start) => visits(executablePath, address, ...start))));
  }
  const timeOf = (language, visit) => {
    const ratio = median(times.map((round) => round[language][visit] / round[2][visit]));
    return `${ratio.toFixed(2)} (${(median(times.map((round) => round[language][visit])) / 1000).toFixed(1)} s)`;
  };
  const [first, second] = [0, 1].map((visit) => `${timeOf(0, visit)}, in Spanish ${timeOf(1, visit)}`);
  return `first visit ${first}, second visit ${second}`;
}

/** The times of the first and the second visit of one phone. */
async function visits(executablePath, address, path, language) {
  const network = await startSlowProxy(Number(new URL(address).port));
  const phone = startBrowserLikePhone(executablePath);
  const first = await visit(phone, network, path, language, async (page) => {
    if (path !== '/') return;
    await page.evaluate(`(${waitForServiceWorker})()`);
    await wait(preparationMs);
  });
  const second = await visit(phone, network, path, language);
  await phone.close();
  network.close();
  return [first, second];
}

async function visit(phone, network, path, language, lookAround) {
  const page = await phone.openPage(screen);
  await page.send('Emulation.setCPUThrottlingRate', { rate: processorSlowdown });
  await page.send('Page.enable');
  const source = `Object.assign(localStorage, { 'persistent:language': '${language}', 'persistent:country': 'US' });
    window.usable = (${waitUntilUsable})()`;
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source });
  network.isSlow = true;
  await page.send('Page.navigate', { url: network.address + path });
  const time = await page.evaluate('window.usable');
  network.isSlow = false;
  await page.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await lookAround?.(page);
  await page.close();
  return time;
}

/**
 * Runs in the page: ends when a finger would meet the button of the first product, with the time since the start. It
 * looks only when the logo is gone, and after a frame, when the browser has nothing left to lay out for it.
 */
function waitUntilUsable() {
  return new Promise((resolve) => {
    const find = () => document.querySelector('button:is([aria-label^="Add "], [aria-label^="Agregar "])');
    const touch = () => {
      const button = find();
      const { x, y, width, height } = button?.getBoundingClientRect() ?? {};
      if (button?.contains(document.elementFromPoint(x + width / 2, y + height / 2))) resolve(performance.now());
      else afterFrame();
    };
    const afterFrame = () => requestAnimationFrame(() => setTimeout(touch));
    const watcher = new MutationObserver(() => {
      if (document.getElementById('splash') || !find()) return;
      watcher.disconnect();
      afterFrame();
    });
    watcher.observe(document, { childList: true, subtree: true });
  });
}

/** Runs in the page: ends when the app could start without a network. */
async function waitForServiceWorker() {
  const { serviceWorker } = navigator;
  while (!serviceWorker.controller) {
    await new Promise((resolve) => serviceWorker.addEventListener('controllerchange', resolve, { once: true }));
  }
}

/** The compressed size of all scripts that the app's first page loads, in KB. */
export async function measureStartScriptKb(browser, address) {
  const page = await browser.newPage({ viewport: screen });
  const sizes = [];
  page.on('response', (response) => {
    if (response.request().resourceType() === 'script')
      sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  await page.goto(address, { waitUntil: 'networkidle' });
  const total = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  await page.close();
  return Math.round(total / 1024);
}

/**
 * The app's first page as it stands on the screen, with its styles and without its scripts. The app asks for pictures
 * when the page is there, so this one has only their places.
 */
async function plainPage(browser, address) {
  const page = await browser.newPage({ viewport: screen });
  await page.goto(address);
  await page.getByRole('button', { name: /^Add / }).first().click({ trial: true });
  const html = await page.evaluate(async () => {
    // As they were written: what the browser makes of a rule with variables may lack half of it.
    const written = [...document.styleSheets].map(async ({ href, ownerNode }) =>
      href ? (await fetch(href)).text() : ownerNode.textContent,
    );
    const made = document.adoptedStyleSheets.flatMap(({ cssRules }) => [...cssRules]).map(({ cssText }) => cssText);
    const styles = [...(await Promise.all(written)), ...made];
    for (const part of document.querySelectorAll('script, style, link[rel*=preload], link[rel=stylesheet], #splash')) {
      part.remove();
    }
    for (const picture of document.images) picture.removeAttribute('src');
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles.join('\n') }));
    return `<!doctype html>${document.documentElement.outerHTML}`;
  });
  await page.close();
  return html;
}

function median(numbers) {
  return numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)];
}
