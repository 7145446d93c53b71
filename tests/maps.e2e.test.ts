/*
 * Sends touch gestures to maps and reads the effect from the places of their pins and from the
 * scroll position of the page. The tests share one slow phone and open their own pages on it. The
 * first separates gestures that belong to the page from those that belong to the map. The second
 * moves the map within a tray and takes the address over into the checkout form.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openSlowPhone, startShop } from './shop';

/** Tests touch gestures on maps within a scrolling page. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: Awaited<ReturnType<typeof openSlowPhone>>;

beforeAll(async () => {
  shop = await startShop();
  phone = await openSlowPhone(shop);
});
afterAll(() => shop?.close());

/** Returns the position of a pin's tip within its map. */
async function positionOfPin(pin: string) {
  // The test id of the map is the part before the first underscore: "view_pin_0" lies in "view".
  const frame = await phone.page.getByTestId(pin.replace(/_.*/, '')).boundingBox();
  const box = await phone.page.getByTestId(pin).boundingBox();
  if (!frame || !box) throw new Error(`There is no ${pin}.`);
  // The tip is the middle of the lower edge. Subtracting the corner of the map cancels out
  // scrolling, so the result changes only when the pin moves within its map. Rounding hides
  // fractions of a pixel.
  return { x: Math.round(box.x + box.width / 2 - frame.x), y: Math.round(box.y + box.height - frame.y) };
}
const scrollPosition = () => phone.page.locator('main').evaluate((page) => page.scrollTop);

test('a vertical swipe on a map scrolls the page, while a horizontal swipe or two fingers move the map', async () => {
  await phone.page.goto(`${shop.address}/maps`);
  await phone.page.locator('.leaflet-tile-loaded').first().waitFor();
  const start = await positionOfPin('view_pin_0');
  // The finger goes 150 pixels up but only 10 sideways, so the page has to scroll while the pin
  // keeps its place in the map.
  await phone.moveFingers([200, 300, 210, 150]);
  await expect.poll(scrollPosition).toBeGreaterThan(80);
  expect(await positionOfPin('view_pin_0')).toEqual(start);
  await phone.moveFingers([200, 100, 205, 400]);
  await expect.poll(scrollPosition).toBe(0);

  // Mostly sideways: 80 pixels to the left and 30 down. The pin has to follow by more than 60.
  await phone.moveFingers([200, 300, 120, 330]);
  await expect.poll(async () => (await positionOfPin('view_pin_0')).x).toBeLessThan(start.x - 60);
  const moved = await positionOfPin('view_pin_0');
  const other = await positionOfPin('view_pin_1');
  // The fingers start 40 pixels apart and end 140 apart, which is 3.5 times as far. The pins must
  // end up more than twice as far apart as before.
  await phone.moveFingers([180, 250, 130, 250], [220, 250, 270, 250]);
  const distance = async () => (await positionOfPin('view_pin_1')).x - (await positionOfPin('view_pin_0')).x;
  await expect.poll(distance).toBeGreaterThan(2 * (other.x - moved.x));
  expect(await scrollPosition()).toBe(0);
});

test('selecting a house on the map in a tray puts its address into the form', async () => {
  const { page } = phone;
  await page.goto(`${shop.address}/product?id=cola`);
  await page.getByRole('button', { name: 'Add to cart' }).tap();
  await page.getByRole('spinbutton', { name: 'Cola' }).waitFor();
  await page.goto(`${shop.address}/checkout`);
  await page.getByTestId('choose-place').click();
  const tray = page.getByRole('dialog');
  await tray.locator('.leaflet-tile-loaded').first().waitFor();
  // Waits until the button has stopped moving, so the box measured next is the final place of the
  // tray.
  await tray.getByRole('button', { name: 'Deliver here' }).click({ trial: true });
  const before = await tray.boundingBox();
  const [pin, map] = [await positionOfPin('place_pin_0'), await page.getByTestId('place').boundingBox()];
  // The gesture starts 100 pixels right of and 60 below the corner of the map, so it begins on the
  // map wherever the tray has put it.
  const [x, y] = [(map?.x ?? 0) + 100, (map?.y ?? 0) + 60];
  // Moves the map from Garden Street, where it starts, to another street.
  await phone.moveFingers([x, y, x, y + 100]);
  // The downward swipe must move neither the tray nor the pin, which keeps its place while the map
  // slides beneath it.
  expect(await tray.boundingBox()).toEqual(before);
  expect(await positionOfPin('place_pin_0')).toEqual(pin);
  await tray.getByRole('button', { name: 'Deliver here' }).click();
  // Accepts a number and a street that doesn't begin with "Garden": "12 Mill Lane" passes and "12
  // Garden Street" fails. An empty field fails too, so polling waits for the address.
  await expect
    .poll(() => page.getByRole('textbox', { name: 'Street and number' }).inputValue())
    .toMatch(/^\d+ (?!Garden)\w+/);
});
