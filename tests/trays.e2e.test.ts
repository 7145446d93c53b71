import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openSlowPhone, startShop } from './shop';

/** Tests touch gestures on trays, on a slow phone. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: Awaited<ReturnType<typeof openSlowPhone>>;

beforeAll(async () => {
  shop = await startShop();
  phone = await openSlowPhone(shop);
});
afterAll(() => shop?.close());
beforeEach(async () => {
  await phone.page.goto(`${shop.address}/trays`);
});

test('a tray scrolls its content first, then follows the finger, and closes after a swipe down', async () => {
  const { page } = phone;
  await page.getByTestId('list').click();
  const tray = page.getByRole('dialog');
  const top = () => tray.evaluate((panel) => Math.round(panel.getBoundingClientRect().top));
  const scrolled = () => page.getByTestId('long').evaluate((content) => content.getBoundingClientRect().top);
  // Waits until the tray has stopped moving.
  await tray.click({ trial: true, position: { x: 195, y: 60 } });
  expect(await top()).toBe(84);
  const start = await scrolled();

  await phone.swipe({ x: 200, y: 600 }, -300);
  await expect.poll(scrolled).toBeLessThan(start - 200);
  await phone.swipe({ x: 200, y: 300 }, 500);
  await expect.poll(scrolled).toBe(start);
  expect(await top()).toBe(84);

  // A finger has to move some pixels before the browser starts to scroll, and on a busy machine the start takes long.
  // So the test waits for the tray to move before it continues.
  const finger = await phone.holdFinger({ x: 200, y: 300 });
  await finger.move(20);
  await expect.poll(top).toBeGreaterThan(84);
  await finger.move(200);
  await expect.poll(top).toBeGreaterThan(200);
  await finger.lift();
  await expect.poll(top).toBe(84);
  await phone.swipe({ x: 200, y: 300 }, 300);
  await tray.waitFor({ state: 'detached' });
});

test('a tray that has just opened can be scrolled, but ignores taps', async () => {
  const { page } = phone;
  await page.getByTestId('list').click();
  const tray = page.getByRole('dialog');
  await tray.click({ trial: true, position: { x: 195, y: 60 } });
  // After a tray has opened, the app ignores taps while the attribute `data-calm` is set. The app soon removes the
  // attribute, so the test sets it again and has enough time for its taps.
  const overlay = page.locator('[data-overlay]');
  await expect.poll(() => overlay.getAttribute('data-calm')).toBeNull();
  await overlay.evaluate(({ dataset }) => {
    dataset.calm = '';
  });
  const scrolled = () => page.getByTestId('long').evaluate((content) => content.getBoundingClientRect().top);
  const start = await scrolled();
  await phone.tap({ x: 195, y: 40 });
  await phone.tap({ x: 195, y: 101 });
  // A tap on content that is still scrolling would only stop the scrolling, so the test waits for its end.
  const rest = page.evaluate(
    () => new Promise((resolve) => document.addEventListener('scrollend', resolve, { capture: true, once: true })),
  );
  await phone.swipe({ x: 200, y: 600 }, -300);
  await rest;
  expect(await scrolled()).toBeLessThan(start - 200);
  await overlay.evaluate(({ dataset }) => void delete dataset.calm);
  await phone.tap({ x: 195, y: 40 });
  await tray.waitFor({ state: 'detached' });
});

test('a double tap opens one alert, and buttons in the alert can update it', async () => {
  const { page } = phone;
  const ask = page.getByTestId('alert').getByRole('button');
  await ask.evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.getByRole('dialog').getByTestId('more').getByRole('button').click();
  await page.getByRole('dialog').getByText('There is no more').waitFor();
  await page.goBack();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await ask.click();
  await page.getByRole('dialog').getByTestId('more').waitFor();
});

test('a tray only closes with the response to a tap inside it, not with that to an earlier tap', async () => {
  const { page } = phone;
  const like = page.getByTestId('heart').getByRole('button');
  const answer = async (action: object) => {
    let send = () => {};
    const sent = new Promise<void>((resolve) => {
      send = resolve;
    });
    await page.route('https://backend.test/like', async (route) => {
      await sent;
      await route.fulfill({ json: { action }, headers: { 'access-control-allow-origin': '*' } });
    });
    await like.tap();
    return send;
  };
  await page.route('**/sample/trays*', async (route) => {
    const { render } = await (await route.fetch()).json();
    const anew = { type: 'text', parameters: { text: 'Liked by 8' } };
    await route.fulfill({ json: { render: [{ ...render[0], body: [anew, ...render[0].body] }] } });
  });
  const reload = await answer({ reload: true });
  await page.getByTestId('note').tap();
  const note = page.getByRole('dialog').getByLabel('Note');
  await note.tap();
  await page.keyboard.type('Ring');
  reload();
  await page.getByText('Liked by 8').waitFor();
  await page.keyboard.type(' twice');
  expect(await note.inputValue()).toBe('Ring twice');
  await page.goBack();
  await note.waitFor({ state: 'detached' });

  const action = { closeModal: true, message: 'Done' };
  const close = await answer(action);
  await page.getByTestId('note').tap();
  await note.waitFor();
  close();
  await page.getByText('Done').waitFor();
  expect(await note.isVisible()).toBe(true);
  await page.route('https://backend.test/note', (route) =>
    route.fulfill({ json: { action }, headers: { 'access-control-allow-origin': '*' } }),
  );
  await page.getByRole('button', { name: 'Save' }).tap();
  await note.waitFor({ state: 'detached' });
});
