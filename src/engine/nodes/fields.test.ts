import { expect, test } from 'vitest';
import type { Field } from '../../records/codecs';
import { record } from '../../records/record';
import { bound } from './fields';
import { ReactiveValue } from './reactiveValue';

const createField = (type: keyof typeof bound) => (bound[type] as () => Field<unknown>)();

/** Reads the value of a property from a document. */
function read(field: Field<unknown>, value: unknown): unknown {
  return record('Test', { field }).read({ field: value }).field;
}

const node = { type: 'text', parameters: { text: 'Hi' } };

test.each<[type: keyof typeof bound, value: unknown, expected: unknown]>([
  ['text', 7, '7'],
  ['text', true, 'true'],
  ['name', { a: 1 }, '{"a":1}'],
  ['name', ['a', 1], '[a, 1]'],
  ['real', '12.5', 12.5],
  ['integer', '12', 12],
  ['integer', -12.9, -12],
  ['boolean', 'true', true],
  ['boolean', 'True', false],
  ['map', '{"a":1}', { a: 1 }],
  ['node', JSON.stringify(node), node],
  ['offset', { dx: 1, dy: 2 }, { dx: 1, dy: 2 }],
  ['nodes', [node, {}], [node, { parameters: {} }]],
  ['spacing', 'qx-space-4', 'qx-space-4'],
  ['spacing', 16, 'qx-space-4'],
  ['spacing', 86, undefined],
])('a %s property reads %j', (type, value, expected) => {
  const actual = read(createField(type), value);
  if (typeof expected === 'object') expect(actual).toMatchObject(expected as object);
  else expect(actual).toBe(expected);
});

test.each<[type: keyof typeof bound, value: unknown]>([
  ['text', { a: 1 }],
  ['text', Number.POSITIVE_INFINITY],
  ['spacing', { a: 1 }],
  ['integer', '12.5'],
  ['real', ''],
  ['real', '1e999'],
  ['boolean', 1],
  ['map', '[1]'],
  ['node', 'Hi'],
  ['texts', 'Hi'],
  ['text', { reactivePath: 'a' }],
  ['texts', { value: ['a'], reactivePath: 'a' }],
])('a %s property refuses %j and reports the path of the error', (type, value) => {
  expect(() => read(createField(type), value)).toThrow(
    expect.objectContaining({ name: 'ReadError', path: expect.stringMatching(/^field/) }),
  );
});

test.each([
  ['Hi', 'Expected an object, found a string.'],
  ['{"a":', 'Invalid JSON.'],
])('the error for %j in place of an object says what was found', (value, message) => {
  expect(() => read(bound.map(), value)).toThrow(message);
});

test('an object is a binding only if it has a path, and values of the state are converted like those of the document', () => {
  const binding = read(bound.integer(), { value: '3', reactivePath: 'count' }) as ReactiveValue<number>;
  expect(binding).toBeInstanceOf(ReactiveValue);
  expect([binding.value, binding.reactivePath, binding.convert('4')]).toEqual([3, 'count', 4]);
  expect(read(bound.integer(), { value: '3', reactivePath: null })).toBe(3);
  expect(read(bound.map(), { value: '3' })).toEqual({ value: '3' });
});
