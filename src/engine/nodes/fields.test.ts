import { expect, test } from 'vitest';
import type { Field } from '../../records/codecs';
import { record } from '../../records/record';
import { bound } from './fields';
import { ReactiveValue } from './reactiveValue';

/** What a property of this kind holds when a document gives the value. */
function read(field: Field<unknown>, value: unknown): unknown {
  return record('Test', { field }).read({ field: value }).field;
}

const node = { type: 'text', parameters: { text: 'Hi' } };

test.each<[kind: string, field: Field<unknown>, value: unknown, expected: unknown]>([
  ['text', bound.text(), 7, '7'],
  ['text', bound.text(), true, 'true'],
  ['name', bound.name(), { a: 1 }, '{"a":1}'],
  ['name', bound.name(), ['a', 1], '[a, 1]'],
  ['real', bound.real(), '12.5', 12.5],
  ['integer', bound.integer(), '12', 12],
  ['integer', bound.integer(), -12.9, -12],
  ['truth', bound.boolean(), 'true', true],
  ['truth', bound.boolean(), 'True', false],
  ['map', bound.map(), '{"a":1}', { a: 1 }],
  ['node', bound.node(), JSON.stringify(node), node],
  ['offset', bound.offset(), { dx: 1, dy: 2 }, { dx: 1, dy: 2 }],
  ['nodes', bound.nodes(), [node, {}], [node, { parameters: {} }]],
  ['spacing', bound.spacing(), 'qx-space-4', 'qx-space-4'],
  ['spacing', bound.spacing(), 16, 'qx-space-4'],
  ['spacing', bound.spacing(), 86, undefined],
])('a %s property %# reads %j', (_, field, value, expected) => {
  const found = read(field, value);
  if (typeof expected === 'object') expect(found).toMatchObject(expected as object);
  else expect(found).toBe(expected);
});

test.each<[kind: string, field: Field<unknown>, value: unknown]>([
  ['text', bound.text(), { a: 1 }],
  ['text', bound.text(), Number.POSITIVE_INFINITY],
  ['spacing', bound.spacing(), { a: 1 }],
  ['integer', bound.integer(), '12.5'],
  ['real', bound.real(), ''],
  ['real', bound.real(), '1e999'],
  ['truth', bound.boolean(), 1],
  ['map', bound.map(), '[1]'],
  ['node', bound.node(), 'Hi'],
  ['texts', bound.texts(), 'Hi'],
  ['bound text without a value', bound.text(), { reactivePath: 'a' }],
  ['bound list under "value"', bound.texts(), { value: ['a'], reactivePath: 'a' }],
])('a %s property refuses %j and says where', (_, field, value) => {
  expect(() => read(field, value)).toThrow(
    expect.objectContaining({ name: 'ReadError', path: expect.stringMatching(/^field/) }),
  );
});

test.each([
  ['Hi', 'Expected an object, found a string.'],
  ['{"a":', 'Invalid JSON.'],
])('%j in the place of a map is told as what it is', (value, message) => {
  expect(() => read(bound.map(), value)).toThrow(message);
});

test('a map is a binding only when it has a path, and state values are converted like written ones', () => {
  const binding = read(bound.integer(), { value: '3', reactivePath: 'count' }) as ReactiveValue<number>;
  expect(binding).toBeInstanceOf(ReactiveValue);
  expect([binding.value, binding.reactivePath, binding.convert('4')]).toEqual([3, 'count', 4]);
  expect(read(bound.integer(), { value: '3', reactivePath: null })).toBe(3);
  expect(read(bound.map(), { value: '3' })).toEqual({ value: '3' });
});
