import { expect, test } from 'vitest';
import { fillPlaceholders } from './providedValues';

const rule = { widgetAttribute: 'text', field: 'points', replace: 'points', provider: 'productsProvider' };
const text = 'Total: {{points}}';

test.each<[what: string, change: object, points: unknown, grouped: boolean, expected: string]>([
  ['a whole number in groups', { fieldType: 'int' }, '1500', true, 'Total: 1.500'],
  ['at most three decimals', {}, 1234567.8912, true, 'Total: 1.234.567,891'],
  ['a number as it is', { fieldType: 'string' }, 1234.5, false, 'Total: 1234.5'],
  ['a word that has no groups', {}, 'many', true, 'Total: many'],
  ['signs that mean something to a replacement', {}, '$& off', false, 'Total: $& off'],
  ['a value that nobody provides', { field: 'coins' }, 1, false, 'Total: '],
  ['an empty value', {}, null, false, 'Total: '],
  ['a word where a whole number is wanted', { fieldType: 'int' }, 'many', true, 'Total: '],
  ['a provider that does not exist', { provider: 'basket' }, 1, false, text],
  ['another attribute', { widgetAttribute: 'color' }, 1, false, text],
])('%s', (_, change, points, grouped, expected) => {
  const data = { productsProvider: { points } };
  expect(fillPlaceholders(text, [{ ...rule, fieldType: undefined, ...change }], data, grouped)).toBe(expected);
});

test('each provider fills its own, as often as the text asks', () => {
  const rules = [
    { ...rule, fieldType: undefined },
    { ...rule, field: 'quantity', replace: 'count', provider: 'productProvider', fieldType: undefined },
  ];
  const data = { productProvider: { quantity: 2 }, productsProvider: { points: 30 } };
  expect(fillPlaceholders('{{count}} × {{points}}, {{points}} each', rules, data)).toBe('2 × 30, 30 each');
});
