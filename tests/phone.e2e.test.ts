import { readFile } from 'node:fs/promises';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { orderWine, startShop } from './shop';

/** Tests features of the phone that the shop uses around an order. */
let shop: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  shop = await startShop();
});
afterAll(() => shop?.close());
afterEach(() => void vi.useRealTimers());

test('a shopper can share a product, save the calendar event and the invoice of an order, and complain after its delivery', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  const shared: unknown[] = [];
  await page.exposeFunction('shared', (data: unknown) => void shared.push(data));
  await page.addInitScript(() => {
    // biome-ignore lint/suspicious/noExplicitAny: `exposeFunction` has added `shared` to the window
    navigator.share = async (data) => (window as any).shared(data);
    // Makes the app download the invoice. Some browsers could display the PDF file instead.
    Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false });
  });
  await page.goto(`${shop.address}/product?id=red_wine`);
  await page.getByRole('button', { name: 'Share' }).tap();
  await expect.poll(() => shared).toEqual([{ text: `Red wine: ${shop.address}/product?id=red_wine` }]);

  await orderWine(page, shop.address);

  const fileOf = async (words: string) => {
    const coming = page.waitForEvent('download');
    await page.getByText(words).tap();
    const file = await coming;
    return { name: file.suggestedFilename(), content: await readFile(await file.path(), 'latin1') };
  };
  expect((await fileOf('Put it into my calendar')).content).toMatch(/SUMMARY:Delivery of order \d/);
  const invoice = await fileOf('Download the invoice');
  expect([invoice.name, invoice.content]).toEqual([
    expect.stringMatching(/^invoice-\d+\.pdf$/),
    expect.stringContaining('1 × Red wine'),
  ]);

  vi.useFakeTimers({ now: Date.now() + 30 * 60_000, toFake: ['Date'] });
  await page.reload();
  await page.getByText('Something is broken or missing').tap();
  await page.getByRole('button', { name: 'Send' }).tap();
  await page.getByText('Tell us in a few words.').waitFor();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Choose a photo' }).tap(),
  ]);
  const picture = await readFile(`${import.meta.dirname}/../assets/app_icon_192.png`);
  await chooser.setFiles({ name: 'bottle.png', mimeType: 'image/png', buffer: picture });
  await page.getByText('We have your photo: bottle.png').waitFor();
  await page.getByRole('textbox').fill('The bottle leaks');
  await page.getByRole('button', { name: 'Send' }).tap();
  await page.getByText('We look at it within the hour').waitFor();
  await page.getByText('Something is broken or missing').tap();
  await page.getByText('We have your photo: bottle.png').waitFor();
  expect(await page.getByRole('textbox').inputValue()).toBe('The bottle leaks');
});
