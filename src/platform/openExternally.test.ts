/*
 * Checks which addresses may leave the app, what URL they turn into, and where a web page ends up
 * if the browser opens no window.
 */
import { expect, test, vi } from 'vitest';
import { openInNewTabOrHere, parseUrlWithAllowedSchemeOrThrow } from './openExternally';

test.each([
  ['tel:08001234', 'tel:08001234'],
  ['TEL:+57 1 234', 'tel:+57 1 234'],
  ['mailto:help@shop.example', 'mailto:help@shop.example'],
  ['shop.example:8080/terms', 'https://shop.example:8080/terms'],
  ['javascript:1', 'https://javascript:1/'],
])('the link %s leads to %s', (address, url) => {
  expect(parseUrlWithAllowedSchemeOrThrow(address).href).toBe(url);
});

test.each(['javascript:alert(1)', 'data:text/html,hi', 'java\nscript:alert(1)', 'app://shop'])(
  'refuses to open %j',
  (address) => {
    expect(() => parseUrlWithAllowedSchemeOrThrow(address)).toThrow();
  },
);

test('a site opens in a new window without access to the app, or in the same window if the browser opens no other', () => {
  // The opener starts with a value, so that null proves it was cleared.
  const site = { opener: 'the app' as unknown };
  const open = vi.fn((): typeof site | null => site);
  const location = { assign: vi.fn() };
  vi.stubGlobal('open', open);
  vi.stubGlobal('location', location);
  openInNewTabOrHere('shop.example/terms');
  expect([site.opener, location.assign.mock.calls]).toEqual([null, []]);
  // Null is what `open` returns for a blocked window.
  open.mockReturnValue(null);
  openInNewTabOrHere('shop.example/terms');
  expect(location.assign).toHaveBeenCalledExactlyOnceWith(new URL('https://shop.example/terms'));
  vi.unstubAllGlobals();
});
