/*
 * Draws map nodes in a real browser and checks pixel positions, tile requests, submitted values
 * and reported errors. The tests share `drawn`: each must assign it through `draw` or `drawNodes`
 * before it uses the helpers, and it is removed after each test. The map library and its tiles
 * arrive asynchronously, so results that depend on them are polled.
 */
import axe from 'axe-core';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => {
  vi.restoreAllMocks();
  drawn.remove();
});

const center = { latitude: 42.6, longitude: -30 };
const tiles = { urlTemplate: '/api/map/light/{z}/{x}/{y}.svg' };
const map = (parameters: object) => ({
  type: 'maps',
  key: 'map',
  parameters: { center, generalMapsProviderConfig: tiles, ...parameters },
});
const draw = (parameters: object) => {
  drawn = drawNodes([map(parameters)]);
};
const errors = () => drawn.problems.map(({ error }) => String(error));
/**
 * The button needs a map whose tile state is no longer `loading`, so this wait also ends if the
 * first tile fails.
 */
const waitForConfirmButton = () => expect.poll(() => drawn.find('map_confirm')).toHaveProperty('disabled', false);
const waitForTiles = () => expect.poll(() => drawn.element.querySelector('.leaflet-tile-loaded')).not.toBeNull();

/**
 * Returns how far the tip of a pin is to the right of the map's middle, and below it. In pixels, rounded to multiples
 * of 5.
 */
function distanceFromCenter(pin: string): readonly number[] {
  const frame = drawn.find('map').getBoundingClientRect();
  const { left, width, bottom } = drawn.find(pin).getBoundingClientRect();
  // The tip is the middle of the pin's bottom edge. Adding 0 turns -0, the result of rounding -1 /
  // 5, into 0, because `toEqual` tells them apart.
  return [left + width / 2 - frame.left - frame.width / 2, bottom - frame.top - frame.height / 2].map(
    (pixels) => Math.round(pixels / 5) * 5 + 0,
  );
}

test('a map whose tiles can’t be loaded shows a retry button until they are there', async () => {
  const block = (...urls: string[]) => cdp().send('Network.setBlockedURLs', { urls });
  // Blocked addresses outlive the drawn map, so they are cleared even if the test fails. Without
  // arguments, `block` sends an empty list.
  onTestFinished(async () => void (await block()));
  await cdp().send('Network.enable');
  await block('*/api/map/*');
  draw({});
  const retry = () =>
    [...drawn.element.querySelectorAll('button')].find((button) => button.textContent === 'Try again');
  // `DelayedRetryButton` stays hidden for 5000 ms, so this poll has to last longer.
  await expect.poll(retry).toBeDefined();
  await block();
  retry()?.click();
  await waitForTiles();
  await expect.poll(retry).toBeUndefined();
});

test('a map has the height of its aspect ratio, unless its container is lower', () => {
  const row = (key: string) => {
    const children = [{ type: 'expanded', parameters: { child: { ...map({}), key } } }];
    return { type: 'row', parameters: { children } };
  };
  const low = { type: 'container', parameters: { height: 80, child: row('low') } };
  drawn = drawNodes([row('free'), low], { width: 300 });
  expect(['free', 'low'].map((name) => drawn.find(name).offsetHeight)).toEqual([300, 80]);
});

test('the tips of pins are at their positions, pins have labels, and the map is accessible', async () => {
  // At zoom level 13, the world is 256 * 2^13 pixels wide, so 0.01 degrees are 58.25 pixels, which
  // `distanceFromCenter` rounds to 60.
  const east = { latitude: 42.6, longitude: -29.99 };
  draw({
    semanticLabel: 'Our shops',
    pins: [{ point: center, semanticLabel: 'Old town' }, { point: east }],
  });
  await waitForTiles();
  // At zoom level 13, a hundredth of a degree is about 60 pixels wide.
  expect([distanceFromCenter('map_pin_0'), distanceFromCenter('map_pin_1')]).toEqual([
    [0, 0],
    [60, 0],
  ]);
  const names = [...drawn.element.querySelectorAll('[role=group] [role=img]')].map((pin) => pin.ariaLabel);
  expect(names).toEqual(['Old town']);
  expect(drawn.find('map_center').ariaLabel).toBe('Center the map');
  expect((await axe.run(drawn.element)).violations).toEqual([]);
  expect(errors()).toEqual([]);
});

test('when the phone is back online, the map loads its tiles again, even at a fractional zoom level', async () => {
  draw({ zoom: 13.25 });
  await waitForTiles();
  dispatchEvent(new Event('online'));
  // The event must drop the old tiles at once. Without this check, they could satisfy the next
  // wait.
  expect(drawn.element.querySelector('.leaflet-tile-loaded')).toBeNull();
  await waitForTiles();
  expect(errors()).toEqual([]);
});

test('a new center in the page’s state moves the map, but other changes don’t move it back after the shopper has moved it', async () => {
  const bound = { value: center, reactivePath: 'courier' };
  const context = { id: 'order', contextData: [{ path: 'courier', value: center }] };
  draw({ center: bound, context, pins: [{ point: center }] });
  await expect.poll(() => distanceFromCenter('map_pin_0')).toEqual([0, 0]);
  drawn.element.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => distanceFromCenter('map_pin_0')).toEqual([-80, 0]);
  // Each render passes the content to the map again, here with an unchanged center, which must not
  // undo the move.
  drawn.redraw([map({ center: bound, context, pins: [{ point: center }], route: 'on' })]);
  expect(distanceFromCenter('map_pin_0')).toEqual([-80, 0]);
  // The new center is 0.01 degrees west of the pin. A distance of 60, rather than 60 - 80 = -20,
  // shows that the earlier move no longer counts.
  drawn.states.findOrCreateDeclaredState('order')?.set('courier', { latitude: 42.6, longitude: -30.01 });
  await expect.poll(() => distanceFromCenter('map_pin_0')).toEqual([60, 0]);
});

test('the center button zooms out until all pins are visible, but doesn’t move a map with a single pin', async () => {
  // The pins are further apart in longitude than in latitude, so the width decides the zoom level.
  // Each pin lands 390 / 2 - 32 = 163 pixels from the middle, rounded to 165. This takes a
  // fractional zoom level: at level 9, it would be about 145.
  const far = { latitude: 42.9, longitude: -29.2 };
  draw({ pins: [{ point: center }, { point: far }], generalMapsProviderConfig: {} });
  await expect.poll(() => distanceFromCenter('map_pin_0')).toEqual([0, 0]);
  drawn.find('map_center').click();
  // The map is 390 pixels wide, and the theme has a spacing of 32 pixels at each side.
  await expect
    .poll(() => [distanceFromCenter('map_pin_0')[0], distanceFromCenter('map_pin_1')[0]])
    .toEqual([-165, 165]);
  drawn.redraw([map({ pins: [{ point: far }], generalMapsProviderConfig: {} })]);
  // With one pin left, the view must stay as it is. If the button centered the pin, its distance
  // would become 0.
  drawn.find('map_center').click();
  expect(distanceFromCenter('map_pin_0')[0]).toBe(165);
});

test('a long text on the confirm button doesn’t cover the center button', () => {
  draw({
    mapType: 'edit',
    confirmButtonText: 'Bring everything to this place, please',
    onPositionConfirm: { url: '/a' },
  });
  const [center, confirm] = ['map_center', 'map_confirm'].map((name) => drawn.find(name).getBoundingClientRect());
  expect(center?.bottom).toBeLessThanOrEqual(confirm?.top ?? 0);
});

test('the confirm button sends the position below the pin, also after the map has moved', async () => {
  // An edit map ignores `pins` and draws one pin at its own center, so `map_pin_0` is that pin.
  draw({
    center: { latitude: 0, longitude: 7 },
    mapType: 'edit',
    confirmButtonText: 'Here',
    onPositionConfirm: { type: 'post', url: '/place' },
    pins: [{ point: center }],
  });
  const confirm = drawn.find('map_confirm');
  // The map has not loaded yet.
  expect(confirm).toHaveProperty('disabled', true);
  await waitForConfirmButton();
  confirm.click();
  drawn.element.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => distanceFromCenter('map_pin_0')).toEqual([0, 0]);
  // The move may still be under way, so each attempt clicks again and reads the latest run. At
  // zoom level 13, 80 pixels are about 0.0137 degrees.
  await vi.waitFor(() => {
    confirm.click();
    expect(drawn.runs.at(-1)?.event.values?.longitude).toMatch(/^7\.0137/);
  });
  // The number of later runs varies, but the first comes from the click before the move.
  const first = { latitude: '0.0', longitude: '7.0' };
  expect(drawn.runs[0]?.event).toMatchObject({ values: first, input: JSON.stringify(first) });
});

// The last column is part of the only message expected; `undefined` means that no error may be
// reported.
test.each<[what: string, parameters: object, report: string | undefined]>([
  ['no pins', { pins: [], polylines: [{ points: [] }], route: 'on' }, undefined],
  [
    'invalid positions',
    {
      pins: [
        [95, 190],
        [1e300, -1e300],
      ].map(([latitude, longitude]) => ({ point: { latitude, longitude } })),
    },
    '2 positions are invalid',
  ],
  ['an invalid GeoJSON string', { geojsonString: 'Points' }, 'GeoJSON'],
  ['a picture from another host', { pins: [{ point: center, asset: { path: 'https://x.example/a.png' } }] }, 'picture'],
  ['a picture that is missing', { pins: [{ point: center, asset: { path: 'assets/maps/no.png' } }] }, 'picture'],
  ['tiles that can’t be loaded', { generalMapsProviderConfig: { urlTemplate: '/api/map/{z}?key=secret' } }, 'Tiles'],
])('a map with %s is still drawn, and one error message says what is wrong', async (_, parameters, report) => {
  draw(parameters);
  await expect.poll(errors).toEqual(report ? [expect.stringContaining(report)] : []);
  expect(errors().join()).not.toContain('secret');
  expect(drawn.find('map').getBoundingClientRect().height).toBe(390);
  // A pin is drawn even if its position is invalid or its picture fails. The row without pins has
  // no report, so it skips this check.
  if ('pins' in parameters && report) await expect.poll(() => drawn.find('map_pin_0').clientHeight).toBe(48);
});

test('tiles are requested with the headers from the document, and again if the server is busy', async () => {
  // Only the first request gets 503: once the list is empty, `shift` returns undefined and the
  // status is 200.
  const answers = [503, 200];
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    const status = answers.shift() ?? 200;
    return new Response('<svg xmlns="http://www.w3.org/2000/svg"/>', {
      status,
      headers: { 'content-type': 'image/svg+xml' },
    });
  });
  // Headers make the tile layer use `fetch` instead of setting an image address, so the mock sees
  // the requests.
  draw({ generalMapsProviderConfig: { ...tiles, headers: { 'x-key': 'secret' } } });
  await waitForTiles();
  const [first] = fetch.mock.calls;
  expect(first?.[1]?.headers).toEqual({ 'x-key': 'secret' });
  await expect.poll(() => fetch.mock.calls.filter(([address]) => address === first?.[0]).length).toBe(2);
  expect(errors()).toEqual([]);
});
