/*
 * Checks how placeholders in double braces are filled from rules and provider data, without
 * rendering a component. A table varies one shared rule and a single value, and a last test
 * combines two providers.
 */
import { expect, test } from 'vitest';
import { fillOrRemovePlaceholders } from './providedValues';

const rule = { widgetAttribute: 'text', field: 'points', replace: 'points', provider: 'productsProvider' };
/**
 * An ignored rule leaves its placeholder standing, so those rows expect exactly this text, while
 * an applied rule without a value leaves "Total: ".
 */
const text = 'Total: {{points}}';

// "many" disappears only with "int", where conversion yields undefined; without a type, the
// thousands formatter falls back to the word itself.
test.each<[what: string, change: object, points: unknown, grouped: boolean, expected: string]>([
  ['writes a number in a text with points after each three digits', { fieldType: 'int' }, '1500', true, 'Total: 1.500'],
  ['rounds a number to three decimals', {}, 1234567.8912, true, 'Total: 1.234.567,891'],
  ['leaves a number unchanged without hasThousandSeparator', { fieldType: 'string' }, 1234.5, false, 'Total: 1234.5'],
  ['leaves a word unchanged with hasThousandSeparator', {}, 'many', true, 'Total: many'],
  ['inserts "$&" as it is, although String.replace treats it specially', {}, '$& off', false, 'Total: $& off'],
  ['removes a placeholder without a value', { field: 'coins' }, 1, false, 'Total: '],
  ['removes a placeholder whose value is null', {}, null, false, 'Total: '],
  ['removes a placeholder if "int" gets a word', { fieldType: 'int' }, 'many', true, 'Total: '],
  ['ignores a rule with an unknown provider', { provider: 'basket' }, 1, false, text],
  ['ignores a rule for another attribute than the text', { widgetAttribute: 'color' }, 1, false, text],
])('%s', (_, change, points, grouped, expected) => {
  // `change` is spread last below, so a row can override any field of `rule`, including the
  // undefined `fieldType`.
  const data = { productsProvider: { points } };
  expect(fillOrRemovePlaceholders(text, [{ ...rule, fieldType: undefined, ...change }], data, grouped)).toBe(expected);
});

test('fills placeholders with values of both providers, and repeated ones each time', () => {
  const rules = [
    { ...rule, fieldType: undefined },
    { ...rule, field: 'quantity', replace: 'count', provider: 'productProvider', fieldType: undefined },
  ];
  // The two keys differ by one letter, so mixed-up providers would leave both placeholders empty.
  const data = { productProvider: { quantity: 2 }, productsProvider: { points: 30 } };
  expect(fillOrRemovePlaceholders('{{count}} × {{points}}, {{points}} each', rules, data)).toBe('2 × 30, 30 each');
});
