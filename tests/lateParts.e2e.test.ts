/*
 * Checks that a part of the page whose code is still loading keeps its place. For each component,
 * a tap brings a mocked response with the new part and a text, while requests for further code are
 * held back. The text must appear during that wait. Once the code is released, the positions
 * recorded in the page tell how often the content below has moved.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startShop } from './shop';

/**
 * Each key is at once the name of a button, the path that the button requests, the key of the new
 * part and the test id to wait for, so a new entry needs a matching button on the page.
 */
const parts = {
  counter: { type: 'quantity', parameters: { identifier: 'cola' } },
  calendar: { type: 'calendar', parameters: { firstDay: '2027-01-04', lastDay: '2027-03-31' } },
  dropdown: { type: 'singleSelectionDropdown', parameters: { label: 'Size', items: [{ text: 'Small', value: 's' }] } },
  map: { type: 'maps', parameters: { center: { latitude: 42.6, longitude: -30 } } },
};

test('a new component whose code is still loading neither moves the page nor delays the rest of the response', async () => {
  const shop = await startShop();
  onTestFinished(() => shop.close());
  const page = await (await shop.phoneWithoutApp()).newPage();
  await page.addInitScript(() => {
    // Disables the service worker, which would download the whole app in advance.
    navigator.serviceWorker.register = () => new Promise(() => {});
  });
  await page.route('https://backend.test/**', (route) => {
    // The path selects the component: a request to "/map" gives "map".
    const name = new URL(route.request().url()).pathname.slice(1) as keyof typeof parts;
    const part = { type: 'column', key: name, parameters: { children: [parts[name]] } };
    const total = { type: 'text', parameters: { nodeId: 'total', text: `With a ${name}` } };
    const partialUpdates = [
      { targetNodeId: name, widget: part },
      { targetNodeId: 'total', widget: total },
    ];
    // The page has another origin than the mocked backend, so the browser would reject the
    // response without this header.
    return route.fulfill({ json: { action: { partialUpdates } }, headers: { 'access-control-allow-origin': '*' } });
  });
  await page.goto(`${shop.address}/parts`);
  for (const name of Object.keys(parts)) {
    const button = page.getByRole('button', { name, exact: true });
    // A trial click taps nothing but waits until the button is visible and has stopped moving.
    // Recording earlier could count a movement of the page's own start.
    await button.click({ trial: true });
    // The executor of the promise below runs at once, so the real function has replaced this empty
    // one before anything calls it.
    let release = () => {};
    const released = new Promise<void>((resolve) => {
      release = resolve;
    });
    // The route added last is asked first, so each round holds back code with its own promise,
    // although the handlers of earlier rounds remain.
    await page.route(/\/assets\//, (route) => released.then(() => route.continue()));
    // A handle leaves the array in the page, where the recording goes on. A plain evaluate would
    // return a copy of the first entry.
    const places = await page.evaluateHandle(recordPositions, 'below');
    await button.tap();
    await page.getByText(`With a ${name}`).waitFor();
    expect(await button.isVisible()).toBe(true);
    release();
    await page.getByTestId(name).waitFor();
    // Two entries are the place before the tap and the place after the response. A further shift
    // when the code arrives would add a third.
    expect(await places.evaluate(countAfterNextFrame)).toBe(2);
  }
});

/**
 * Runs in the page: records the vertical position of a component in each frame. The result gets a new entry whenever
 * the position changes.
 */
function recordPositions(key: string): number[] {
  const places: number[] = [];
  const recordFrame = () => {
    const { top = 0 } = document.querySelector(`[data-testid="${key}"]`)?.getBoundingClientRect() ?? {};
    // Compares with the latest entry only, so moving away and back counts as two changes: 300,
    // 340, 300 gives three entries.
    if (top !== places.at(-1)) places.push(top);
    requestAnimationFrame(recordFrame);
  };
  recordFrame();
  return places;
}

/** Runs in the page: returns the number of recorded positions after the next frame. */
function countAfterNextFrame(places: readonly number[]): Promise<number> {
  // Callbacks of a frame run in the order of their requests. The recorder has already asked for
  // the next frame, so its entry is in the array before the length is read.
  return new Promise((resolve) => {
    requestAnimationFrame(() => resolve(places.length));
  });
}
