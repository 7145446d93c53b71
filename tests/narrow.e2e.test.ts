/*
 * Opens pages of the shop on screens of unusual size, with enlarged letters, an open keyboard, a
 * turned phone or forced colors, and measures what is visible. All tests share one shop but get a
 * phone of their own. Those that need a filled cart first add coffee in the drinks category and
 * wait for its amount to appear before they move on. Keyboards are imitated by making the window
 * lower while a field has the focus.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { translate } from '../sample-backend/languages/translate';
import { startShop } from './shop';

let shop: Awaited<ReturnType<typeof startShop>>;
beforeAll(async () => {
  shop = await startShop();
});
afterAll(() => shop?.close());

test.each([
  ['on a folded phone', 260, 1, 'English'],
  ['with a font of twice the size', 390, 2, 'English'],
  ['on a small phone with a font of twice the size', 320, 2, 'English'],
  ['with longer words and a font of one and a half times the size', 360, 1.5, 'Español'],
  ['on a small phone with longer words and a font of twice the size', 320, 2, 'Español'],
])('no word or price breaks into two lines %s', async (_, width, letters, language) => {
  // Tests name texts in English and look up what the page shows, so one test body serves both
  // languages.
  const translated = (english: string) => translate(english, language === 'Español' ? 'es-CO' : 'en-US');
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.setViewportSize({ width, height: 844 });
  // Runs again for every page that is opened, so the size also holds after each later navigation.
  // A factor of 1.5 gives "150%".
  await page.addInitScript(
    (size) => {
      addEventListener('DOMContentLoaded', () => {
        document.documentElement.style.fontSize = size;
      });
    },
    `${letters * 100}%`,
  );
  await page.goto(`${shop.address}/languages`);
  await page.getByText(language).tap();
  await page.getByText(translated('Start shopping')).tap();
  await page.getByText(translated('Popular now')).waitFor();
  await page.goto(`${shop.address}/category?id=drinks`);
  // Puts an item into the cart, so that the cart and the checkout have prices and a total to
  // measure.
  await page.getByRole('button', { name: translated('Add Ground coffee') }).tap();
  await page.getByRole('spinbutton', { name: translated('Ground coffee') }).waitFor();
  // The category is measured first because it is already open. The page is reloaded with another
  // address afterwards, so each result has to be collected before the next one.
  const brokenWords = [await page.evaluate(findBrokenWords)];
  // Maps each path to a text that shows that the page has arrived. Measuring before that would
  // find few words and pass too easily.
  for (const [path, words] of Object.entries({ home: 'Popular now', cart: 'Total', checkout: 'Total' })) {
    await page.goto(`${shop.address}/${path}`);
    await page.getByText(translated(words), { exact: true }).waitFor();
    brokenWords.push(await page.evaluate(findBrokenWords));
  }
  // Comparing with an empty list makes a failure print the broken words themselves.
  expect(brokenWords.flat()).toEqual([]);
});

test('the smallest phone shows the first price without scrolling', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.setViewportSize({ width: 320, height: 568 });
  await page.goto(shop.address);
  await page.getByText('$4.49').waitFor();
  // Another font can change the height of the lines and so the place of the price. "void" drops
  // the result, as the browser needn't send the set of fonts to the test.
  await page.evaluate(async () => void (await document.fonts.ready));
  const price = await page.getByText('$4.49').boundingBox();
  const menu = await page.getByRole('navigation').boundingBox();
  // The lower edge of the price has to lie above the menu. If either is missing, the comparison
  // fails: there is no number on the left, or 0 on the right.
  expect(price && price.y + price.height).toBeLessThan(menu?.y ?? 0);
});

test('a title has its full size, even if another font never loads', async () => {
  const page = await (await shop.phoneWithoutApp()).newPage();
  // The request for the font stays open without an answer, which differs from a font that fails to
  // load.
  await page.route(/barlow/, () => {});
  // Continues as soon as the navigation is committed, because the load event could wait for the
  // font that doesn't arrive.
  await page.goto(`${shop.address}/title`, { waitUntil: 'commit' });
  const title = page.getByTestId('title');
  // In the phone's default font, the title is wider and would get a smaller size.
  await expect.poll(() => title.evaluate((text) => getComputedStyle(text).fontSize)).toBe('40px');
});

test('on a low screen, the order button is only hidden while the keyboard is open', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.setViewportSize({ width: 360, height: 540 });
  await page.goto(`${shop.address}/category?id=drinks`);
  await page.getByRole('button', { name: 'Add Ground coffee' }).tap();
  await page.getByRole('spinbutton', { name: 'Ground coffee' }).waitFor();
  await page.goto(`${shop.address}/checkout`);
  const order = page.getByRole('button', { name: 'Place order' });
  await page.getByRole('textbox', { name: 'Name' }).tap();
  // The field has the focus and the window loses 260 of its 540 pixels, as with an open keyboard.
  // The button has to give way.
  await page.setViewportSize({ width: 360, height: 280 });
  await order.waitFor({ state: 'hidden' });
  // The phone's own button closes the keyboard, but the field keeps the focus.
  await page.setViewportSize({ width: 360, height: 540 });
  await order.waitFor();
});

test('turning the phone keeps the middle of the screen visible', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.goto(`${shop.address}/category?id=drinks`);
  const water = page.getByText('Still water');
  await water.evaluate(async (text) => {
    // Listens before the scrolling starts, so the end can't be missed. The event of an inner
    // scroll area doesn't bubble, but the document still receives it in the capture phase.
    const end = new Promise((then) => document.addEventListener('scrollend', then, { capture: true, once: true }));
    text.scrollIntoView({ block: 'center' });
    await end;
  });
  await page.setViewportSize({ width: 844, height: 390 });
  // The turned screen is 390 pixels high, so its middle is at 195. The limit of 250 leaves some
  // room for a different layout.
  await expect.poll(() => water.evaluate((text) => text.getBoundingClientRect().top)).toBeLessThan(250);
});

test('turning the phone while typing keeps the field visible and the order button hidden', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  const tools = await page.context().newCDPSession(page);
  // Sets the height of the window apart from that of the screen. The gap between them is what
  // tells an open keyboard from a screen that is simply low.
  const resize = (width: number, height: number, screenHeight: number) =>
    tools.send('Emulation.setDeviceMetricsOverride', {
      ...{ width, height, screenWidth: width, screenHeight, deviceScaleFactor: 1, mobile: true },
    });
  await page.goto(`${shop.address}/category?id=drinks`);
  await page.getByRole('button', { name: 'Add Ground coffee' }).tap();
  await page.getByRole('spinbutton', { name: 'Ground coffee' }).waitFor();
  await page.goto(`${shop.address}/checkout`);
  const order = page.getByRole('button', { name: 'Place order' });
  const field = page.getByRole('textbox', { name: 'Phone' });
  await field.tap();
  await resize(390, 480, 844);
  await order.waitFor({ state: 'hidden' });
  // Turns the phone with the keyboard still open: 150 of 390 pixels are left. The field has to
  // begin above 110 to be seen in that strip.
  await resize(844, 150, 390);
  await expect.poll(async () => (await field.boundingBox())?.y).toBeLessThan(110);
  expect(await order.isVisible()).toBe(false);
  // Now 310 of 390 pixels are visible, so the keyboard counts as closed and the button returns,
  // although nothing took the focus from the field.
  await resize(844, 310, 390);
  await order.waitFor();
});

test('icons and the selected tab are visible with forced colors', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' });
  await page.goto(`${shop.address}/home`);
  await page.getByText('Popular now').waitFor();
  const tabs = page.getByRole('navigation').getByRole('button');
  const screenshots = await Promise.all(
    (await tabs.all()).map(async (tab) => (await tab.screenshot()).toString('base64')),
  );
  // Four tabs must give four different pictures. If two of them lost what sets them apart, the set
  // would be smaller.
  expect(new Set(screenshots).size).toBe(4);
  // The home page is open, so only the first tab has an outline. It marks the selection without
  // relying on a color that forced colors may replace.
  expect(await tabs.evaluateAll((all) => all.map((tab) => getComputedStyle(tab).outlineStyle))).toEqual([
    'solid',
    'none',
    'none',
    'none',
  ]);
});

/** Runs in the page: returns the words that are broken into several lines. */
async function findBrokenWords(): Promise<string[]> {
  // Widths change when a font arrives, so measuring earlier could report breaks that don't last or
  // miss later ones.
  await document.fonts.ready;
  // The app fits texts to their fonts in the next frame.
  await new Promise((then) => requestAnimationFrame(() => setTimeout(then)));
  // Visits text nodes one by one, so a word that is spread over several elements is checked in
  // pieces.
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  const brokenWords: string[] = [];
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
    // A word is a run of letters, digits, dollar signs and dots, so "$4.49" is a single word.
    // Spaces and hyphens end a word, and a line may break there. The index counts the same units
    // as the offsets of a range, so it needs no conversion.
    for (const { 0: word, index } of text.data.matchAll(/[\p{L}\p{N}$.]+/gu)) {
      range.setStart(text, index);
      range.setEnd(text, index + word.length);
      // A range has a rectangle for each line it touches. Tops of 100.2 and 100.4 round to one
      // line, while 100 and 124 are two, and the word is reported.
      if (new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size > 1) brokenWords.push(word);
    }
  }
  return brokenWords;
}
