import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { slowPhone, startShop } from './shop';

/** What fingers do with a map on a page that scrolls. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: Awaited<ReturnType<typeof slowPhone>>;

beforeAll(async () => {
  shop = await startShop();
  phone = await slowPhone(shop);
});
afterAll(() => shop?.close());
beforeEach(async () => {
  await phone.page.goto(`${shop.address}/maps`);
  await phone.page.locator('.leaflet-tile-loaded').first().waitFor();
});

/** Where the tip of a pin is in its map. */
async function placeOf(pin: string) {
  const frame = await phone.page.getByTestId(pin.replace(/_.*/, '')).boundingBox();
  const box = await phone.page.getByTestId(pin).boundingBox();
  if (!frame || !box) throw new Error(`There is no ${pin}.`);
  return { x: Math.round(box.x + box.width / 2 - frame.x), y: Math.round(box.y + box.height - frame.y) };
}
const scrolled = () => phone.page.locator('main').evaluate((page) => page.scrollTop);

test('the page scrolls past a map; a finger from the side, or two, move it', async () => {
  const start = await placeOf('view_pin_0');
  await phone.move([200, 300, 210, 150]);
  await expect.poll(scrolled).toBeGreaterThan(80);
  expect(await placeOf('view_pin_0')).toEqual(start);
  await phone.move([200, 100, 205, 400]);
  await expect.poll(scrolled).toBe(0);

  await phone.move([200, 300, 120, 330]);
  await expect.poll(async () => (await placeOf('view_pin_0')).x).toBeLessThan(start.x - 60);
  const moved = await placeOf('view_pin_0');
  const other = await placeOf('view_pin_1');
  await phone.move([180, 250, 130, 250], [220, 250, 270, 250]);
  const distance = async () => (await placeOf('view_pin_1')).x - (await placeOf('view_pin_0')).x;
  await expect.poll(distance).toBeGreaterThan(2 * (other.x - moved.x));
  expect(await scrolled()).toBe(0);
});

test('where a place is chosen, one finger moves the map in all directions, and the pin stays in its middle', async () => {
  const { page } = phone;
  await page.getByTestId('choice').scrollIntoViewIfNeeded();
  const before = await scrolled();
  const box = await page.getByTestId('choice').boundingBox();
  const [x, y] = [(box?.x ?? 0) + 100, (box?.y ?? 0) + 100];
  await phone.move([x, y, x, y + 120]);
  expect(await scrolled()).toBe(before);
  await expect.poll(() => placeOf('choice_pin_0')).toEqual({ x: 195, y: 195 });
  const sent = new URLSearchParams();
  await page.route('http://backend.test/place', async (route) => {
    for (const [name, value] of new URLSearchParams(route.request().postData() ?? '')) sent.set(name, value);
    await route.fulfill({ json: {}, headers: { 'access-control-allow-origin': '*' } });
  });
  await page.getByRole('button', { name: 'Here' }).click();
  // The map went down by 120 pixels, so the pin is further north.
  await expect.poll(() => Number(sent.get('latitude'))).toBeCloseTo(42.615, 2);
  expect(sent.get('longitude')).toMatch(/^-30/);
});
