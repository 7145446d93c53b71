/*
 * Checks that addresses without a scheme become https URLs and that only web, mail and phone
 * schemes are accepted.
 */
import { expect, test } from 'vitest';
import { outsideAddress } from './outside';

test.each([
  ['tel:08001234', 'tel:08001234'],
  ['TEL:+57 1 234', 'tel:+57 1 234'],
  ['mailto:help@shop.example', 'mailto:help@shop.example'],
  ['shop.example:8080/terms', 'https://shop.example:8080/terms'],
  ['javascript:1', 'https://javascript:1/'],
])('the outside address %s is %s', (address, url) => {
  expect(outsideAddress(address).href).toBe(url);
});

// The last address shows that custom app schemes are refused too.
test.each(['javascript:alert(1)', 'data:text/html,hi', 'java\nscript:alert(1)', 'app://shop'])(
  '%j is refused',
  (address) => {
    expect(() => outsideAddress(address)).toThrow();
  },
);
