import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { root } from '../scripts/setup.mjs';
import { startHeadlessBrowserWithNewProfile } from './headlessBrowser.mjs';
import { startProxyWithSpeedSwitch } from './slowProxy.mjs';

const rounds = 3;
const processorSlowdown = 6;
const screen = { width: 390, height: 844 };
/**
 * How long the app keeps preparing the next visit after the service worker has started, for example by caching
 * pictures.
 */
const preparationMs = 3000;

/**
 * Measures how long a cheap phone with a slow connection takes until the first page reacts to taps, at the first and
 * the second visit. The results are relative to the same page as plain HTML. Spanish is measured as well, because the
 * app has to load a file with texts for each language except English.
 */
export async function compareStartTimesWithPlainHtml(browser, address, executablePath) {
  writeFileSync(join(root, '.cache', 'app', 'plain.html'), await copyFirstPageAsPlainHtml(browser, address));
  const results = [];
  for (let round = 0; round < rounds; round++) {
    // The visits run at the same time, so that a busy machine slows all of them equally.
    const [english, spanish, plainHtml] = await Promise.all([
      measureTwoVisits(executablePath, address, '/', 'en-US'),
      measureTwoVisits(executablePath, address, '/', 'es-CO'),
      measureTwoVisits(executablePath, address, '/plain.html', 'en-US'),
    ]);
    results.push({ english, spanish, plainHtml });
  }
  const describe = (language, visit) => {
    const ratio = median(results.map((times) => times[language][visit] / times.plainHtml[visit]));
    const seconds = median(results.map((times) => times[language][visit])) / 1000;
    return `${ratio.toFixed(2)} (${seconds.toFixed(1)} s)`;
  };
  const describeVisit = (visit) => `${describe('english', visit)}, in Spanish ${describe('spanish', visit)}`;
  return `first visit ${describeVisit('first')}, second visit ${describeVisit('second')}`;
}

/** Returns the milliseconds that the first and the second visit take on the same phone. */
async function measureTwoVisits(executablePath, address, path, language) {
  const network = await startProxyWithSpeedSwitch(new URL(address).port);
  const phone = startHeadlessBrowserWithNewProfile(executablePath);
  const { page, milliseconds: first } = await measureVisit(phone, network, path, language);
  // Only the app has a service worker, which caches files for the second visit. The page of plain HTML has nothing to
  // wait for.
  if (path === '/') {
    await page.evaluate(waitForServiceWorker);
    await wait(preparationMs);
  }
  await page.close();
  const { milliseconds: second } = await measureVisit(phone, network, path, language);
  await phone.close();
  network.close();
  return { first, second };
}

/**
 * Opens a page on a simulated phone with a slow processor and network. Returns the page, and how many milliseconds it
 * took until the page reacted to taps.
 */
async function measureVisit(phone, network, path, language) {
  const page = await phone.openPage(screen);
  await page.runOnNextPage(setLanguageAndCountry, language);
  await page.runOnNextPage(startMeasuring);
  await page.slowDownProcessor(processorSlowdown);
  network.slowDown();
  await page.navigate(network.address + path);
  const milliseconds = await page.evaluate(() => window.msUntilTappable);
  network.speedUp();
  await page.slowDownProcessor(1);
  return { page, milliseconds };
}

/** Runs in the page, before the app starts and reads its language and country from this storage. */
function setLanguageAndCountry(language) {
  Object.assign(localStorage, { 'persistent:language': language, 'persistent:country': 'US' });
}

/**
 * Runs in the page. Stores a promise in `window.msUntilTappable`: the milliseconds until a tap would reach the "Add"
 * button of the first product. All helpers are inside this function, because the page only receives the text of the
 * function.
 */
function startMeasuring() {
  const findAddButton = () => document.querySelector('button:is([aria-label^="Add "], [aria-label^="Agregar "])');
  const isPageShown = () => !document.getElementById('splash') && findAddButton() !== null;
  const isTappable = (button) => {
    const { x, y, width, height } = button.getBoundingClientRect();
    return button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  const waitUntilPageIsShown = () =>
    new Promise((resolve) => {
      const observer = new MutationObserver(() => {
        if (!isPageShown()) return;
        observer.disconnect();
        resolve();
      });
      observer.observe(document, { childList: true, subtree: true });
    });
  const waitForNextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const measure = async () => {
    await waitUntilPageIsShown();
    // Checks the button's position only after a frame is drawn. An earlier check would force additional layout work and
    // delay the start of the page.
    do await waitForNextFrame();
    while (!isPageShown() || !isTappable(findAddButton()));
    return performance.now();
  };
  window.msUntilTappable = measure();
}

/** Runs in the page. Waits until the service worker controls the page, so that the second visit can use its cache. */
async function waitForServiceWorker() {
  const { serviceWorker } = navigator;
  while (!serviceWorker.controller) {
    await new Promise((resolve) => serviceWorker.addEventListener('controllerchange', resolve, { once: true }));
  }
}

/** Returns the compressed size of all scripts that the first page loads, in KB. */
export async function measureGzippedStartScriptsKb(browser, address) {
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
 * Returns the app's first page as HTML with its styles, but without scripts. Pictures are left out, because the app
 * only loads them after the page has appeared.
 */
async function copyFirstPageAsPlainHtml(browser, address) {
  const page = await browser.newPage({ viewport: screen });
  await page.goto(address);
  // With `trial`, this call only waits until the button can be clicked, and doesn't click.
  await page.getByRole('button', { name: /^Add / }).first().click({ trial: true });
  const html = await page.evaluate(async () => {
    // Uses the original text of the style sheets, because the browser's parsed rules can lack properties that contain
    // variables.
    const originalStyles = [...document.styleSheets].map(async ({ href, ownerNode }) =>
      href ? (await fetch(href)).text() : ownerNode.textContent,
    );
    const generatedStyles = document.adoptedStyleSheets
      .flatMap(({ cssRules }) => [...cssRules])
      .map(({ cssText }) => cssText);
    const styles = [...(await Promise.all(originalStyles)), ...generatedStyles];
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
