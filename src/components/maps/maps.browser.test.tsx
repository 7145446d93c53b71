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
const said = () => drawn.problems.map(({ error }) => String(error));
const canConfirm = () => expect.poll(() => drawn.find('map_confirm')).toHaveProperty('disabled', false);
const hasTiles = () => expect.poll(() => drawn.element.querySelector('.leaflet-tile-loaded')).not.toBeNull();

/** How far to the right of the map's middle, and below it, the tip of a pin is: to five pixels. */
function tipOf(pin: string): readonly number[] {
  const frame = drawn.find('map').getBoundingClientRect();
  const { left, width, bottom } = drawn.find(pin).getBoundingClientRect();
  return [left + width / 2 - frame.left - frame.width / 2, bottom - frame.top - frame.height / 2].map(
    (pixels) => Math.round(pixels / 5) * 5 + 0,
  );
}

test('a map that doesn’t come offers to try again, and is there as soon as its tiles are', async () => {
  const block = (...urls: string[]) => cdp().send('Network.setBlockedURLs', { urls });
  onTestFinished(async () => void (await block()));
  await cdp().send('Network.enable');
  await block('*/api/map/*');
  draw({});
  const retry = () =>
    [...drawn.element.querySelectorAll('button')].find((button) => button.textContent === 'Try again');
  await expect.poll(retry).toBeDefined();
  await block();
  retry()?.click();
  await hasTiles();
  await expect.poll(retry).toBeUndefined();
});

test('a map is as high as its ratio says, and no higher than its place', () => {
  const row = (key: string) => {
    const children = [{ type: 'expanded', parameters: { child: { ...map({}), key } } }];
    return { type: 'row', parameters: { children } };
  };
  const low = { type: 'container', parameters: { height: 80, child: row('low') } };
  drawn = drawNodes([row('free'), low], { width: 300 });
  expect(['free', 'low'].map((name) => drawn.find(name).offsetHeight)).toEqual([300, 80]);
});

test('pins stand with their tips on their places, have names, and let the map be used by everybody', async () => {
  const east = { latitude: 42.6, longitude: -29.99 };
  draw({
    semanticLabel: 'Our shops',
    pins: [{ point: center, semanticLabel: 'Old town' }, { point: east }],
  });
  await hasTiles();
  // A hundredth of a degree at zoom 13
  expect([tipOf('map_pin_0'), tipOf('map_pin_1')]).toEqual([
    [0, 0],
    [60, 0],
  ]);
  const names = [...drawn.element.querySelectorAll('[role=group] [role=img]')].map((pin) => pin.ariaLabel);
  expect(names).toEqual(['Old town']);
  expect(drawn.find('map_center').ariaLabel).toBe('Center the map');
  expect((await axe.run(drawn.element)).violations).toEqual([]);
  expect(said()).toEqual([]);
});

test('a phone that is online again has its map, also between two zooms', async () => {
  draw({ zoom: 13.25 });
  await hasTiles();
  dispatchEvent(new Event('online'));
  expect(drawn.element.querySelector('.leaflet-tile-loaded')).toBeNull();
  await hasTiles();
  expect(said()).toEqual([]);
});

test('what the page’s state knows moves the map; another change leaves it where the shopper has moved it', async () => {
  const bound = { value: center, reactivePath: 'courier' };
  const context = { id: 'order', contextData: [{ path: 'courier', value: center }] };
  draw({ center: bound, context, pins: [{ point: center }] });
  await expect.poll(() => tipOf('map_pin_0')).toEqual([0, 0]);
  drawn.element.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => tipOf('map_pin_0')).toEqual([-80, 0]);
  drawn.redraw([map({ center: bound, context, pins: [{ point: center }], route: 'on' })]);
  expect(tipOf('map_pin_0')).toEqual([-80, 0]);
  drawn.states.findOwnOrLatestState('order')?.set('courier', { latitude: 42.6, longitude: -30.01 });
  await expect.poll(() => tipOf('map_pin_0')).toEqual([60, 0]);
});

test('a button shows all pins with room around them; a single one leaves the map where it is', async () => {
  const far = { latitude: 42.9, longitude: -29.2 };
  draw({ pins: [{ point: center }, { point: far }], generalMapsProviderConfig: {} });
  await expect.poll(() => tipOf('map_pin_0')).toEqual([0, 0]);
  drawn.find('map_center').click();
  // The frame is 390 pixels wide, and the theme wants 32 of them free at each side.
  await expect.poll(() => [tipOf('map_pin_0')[0], tipOf('map_pin_1')[0]]).toEqual([-165, 165]);
  drawn.redraw([map({ pins: [{ point: far }], generalMapsProviderConfig: {} })]);
  drawn.find('map_center').click();
  expect(tipOf('map_pin_0')[0]).toBe(165);
});

test('a long text on the button that confirms leaves the one beside it free', () => {
  draw({
    mapType: 'edit',
    confirmButtonText: 'Bring everything to this place, please',
    onPositionConfirm: { url: '/a' },
  });
  const [center, confirm] = ['map_center', 'map_confirm'].map((name) => drawn.find(name).getBoundingClientRect());
  expect(center?.bottom).toBeLessThanOrEqual(confirm?.top ?? 0);
});

test('a shopper who moves the map below the pin confirms the place that it marks', async () => {
  draw({
    center: { latitude: 0, longitude: 7 },
    mapType: 'edit',
    confirmButtonText: 'Here',
    onPositionConfirm: { type: 'post', url: '/place' },
    pins: [{ point: center }],
  });
  const confirm = drawn.find('map_confirm');
  // Nobody has seen the place yet.
  expect(confirm).toHaveProperty('disabled', true);
  await canConfirm();
  confirm.click();
  drawn.element.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => tipOf('map_pin_0')).toEqual([0, 0]);
  await vi.waitFor(() => {
    confirm.click();
    expect(drawn.runs.at(-1)?.event.values?.longitude).toMatch(/^7\.0137/);
  });
  const first = { latitude: '0.0', longitude: '7.0' };
  expect(drawn.runs[0]?.event).toMatchObject({ values: first, input: JSON.stringify(first) });
});

test.each<[what: string, parameters: object, report: string | undefined]>([
  ['no pins', { pins: [], polylines: [{ points: [] }], route: 'on' }, undefined],
  [
    'positions off the earth',
    {
      pins: [
        [95, 190],
        [1e300, -1e300],
      ].map(([latitude, longitude]) => ({ point: { latitude, longitude } })),
    },
    '2 positions are invalid',
  ],
  ['a text that is no GeoJSON', { geojsonString: 'Points' }, 'GeoJSON'],
  ['a picture from another host', { pins: [{ point: center, asset: { path: 'https://x.example/a.png' } }] }, 'picture'],
  ['a picture that is missing', { pins: [{ point: center, asset: { path: 'assets/maps/no.png' } }] }, 'picture'],
  ['tiles that do not come', { generalMapsProviderConfig: { urlTemplate: '/api/map/{z}?key=secret' } }, 'Tiles'],
])('a map with %s stays whole, and one report says what is wrong', async (_, parameters, report) => {
  draw(parameters);
  await expect.poll(said).toEqual(report ? [expect.stringContaining(report)] : []);
  expect(said().join()).not.toContain('secret');
  expect(drawn.find('map').getBoundingClientRect().height).toBe(390);
  if ('pins' in parameters && report) await expect.poll(() => drawn.find('map_pin_0').clientHeight).toBe(48);
});

test('tiles that need headers are fetched with them, and asked for again when the server is busy', async () => {
  const answers = [503, 200];
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    const status = answers.shift() ?? 200;
    return new Response('<svg xmlns="http://www.w3.org/2000/svg"/>', {
      status,
      headers: { 'content-type': 'image/svg+xml' },
    });
  });
  draw({ generalMapsProviderConfig: { ...tiles, headers: { 'x-key': 'secret' } } });
  await hasTiles();
  const [first] = fetch.mock.calls;
  expect(first?.[1]?.headers).toEqual({ 'x-key': 'secret' });
  await expect.poll(() => fetch.mock.calls.filter(([address]) => address === first?.[0]).length).toBe(2);
  expect(said()).toEqual([]);
});
