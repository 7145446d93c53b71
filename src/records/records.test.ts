/*
 * Checks how records read, write, copy, compare and format values, and which errors reading
 * produces. Most tests share a button record with a style record nested inside it, and spread one
 * minimal document into their own cases. Without a report function, the first error is thrown.
 * With one, errors are collected and the result is compared with a record read from a cleaned
 * document.
 */
import { expect, onTestFinished, test } from 'vitest';
import {
  anyValue,
  boolean,
  type Codec,
  essential,
  integer,
  listOf,
  listWithGapsOf,
  mapOf,
  oneOf,
  real,
  required,
  requiredOrNull,
  text,
  withAliases,
} from './codecs';
import type { ReadError } from './errors';
import { copyWith, nested, prepared, record } from './record';
import { deepEqual, hashValue, parseJsonOrThrow } from './values';

const Side = oneOf(['left', 'right'], 'Side');
const Style = record('Style', { size: real(32), side: Side('left') });
const Button = record('Button', {
  label: required(text()),
  action: requiredOrNull(text()),
  style: withAliases(nested(Style)(), 'styleOverrides', 'stylesOverrides'),
  tags: listOf(text)([]),
  extra: mapOf(integer)(),
});

/**
 * The smallest document that the button accepts. The null counts as present, because only
 * undefined makes a required key missing.
 */
const plain = { label: 'Pay', action: null };

test('reads the values in a document, and uses default values for the others', () => {
  // `tags` is optional, so its null means "no value". `action` is required, so its null goes to
  // the codec. The style arrives under the second alias.
  const given = { ...plain, tags: null, extra: { a: 1 }, unknown: 5, stylesOverrides: { size: 8 } };
  expect({ ...Button.read(given) }).toMatchObject({
    ...{ label: 'Pay', action: undefined, tags: [], extra: { a: 1 } },
    style: { size: 8, side: 'left' },
  });
  // `tags` and `action` are left out, but the style is complete: a nested record is read with
  // `read`, which fills in `side`.
  expect(Button.readGiven(given)).toEqual({ label: 'Pay', extra: { a: 1 }, style: Style.read({ size: 8 }) });
  // The first alias has a value, but it isn't an object, so the empty object under the second
  // alias wins and every style property gets its default.
  expect(Button.read({ ...plain, styleOverrides: 'none', stylesOverrides: {} }).style).toEqual(Style.defaults);
});

// The path names the key as the document writes it, so a wrong side is found under the alias. It
// is empty if the document itself is wrong or lacks keys.
test.each<[document: unknown, path: string, message: string]>([
  [{}, '', 'Required keys are missing: label, action.'],
  [{ ...plain, label: null }, 'label', 'Expected a string, found null.'],
  [{ ...plain, tags: ['a', {}] }, 'tags.1', 'Expected a string, found an object.'],
  [{ ...plain, extra: { a: 1.5 } }, 'extra.a', 'Expected an integer, found a number.'],
  [
    { ...plain, styleOverrides: { side: 'up' } },
    'styleOverrides.side',
    'It is not one of the supported values: left, right',
  ],
  ['Pay', '', 'Expected an object, found a string.'],
])('refuses %j and says where it is wrong', (document, path, message) => {
  expect(() => Button.read(document)).toThrow(expect.objectContaining({ path, message }));
});

// Each row has a codec, pairs of input and result, and refused inputs. A plain `Number` call would
// turn '' into 0 and '0x1F' into 31, but both must be refused.
test.each<[kind: Codec<unknown>, taken: readonly (readonly [unknown, unknown])[], refused: readonly unknown[]]>([
  [
    text,
    [
      [11.5, '11.5'],
      [true, 'true'],
      ['', ''],
    ],
    [Number.POSITIVE_INFINITY, ['a'], {}, null],
  ],
  [
    real,
    [
      ['11.5', 11.5],
      [' 12 ', 12],
      ['-1e3', -1000],
    ],
    ['', 'NaN', '1,5', '1 000', '1e999', Number.NaN, true],
  ],
  [
    integer,
    [
      ['12', 12],
      ['250.0', 250],
    ],
    ['12.5', 12.5, '', '0x1F'],
  ],
  [
    boolean,
    [
      ['true', true],
      ['false', false],
    ],
    ['yes', 'True', 1, ''],
  ],
])(
  'accepts numbers and booleans that are written as texts, and the other way round: %#',
  ({ read }, taken, refused) => {
    // `read` was taken out of its codec, so it runs here without the codec as `this`.
    expect(taken.map(([value]) => read(value))).toEqual(taken.map(([, expected]) => expected));
    for (const value of refused) expect(() => read(value)).toThrow('Expected');
  },
);

test('with a report function, wrong values are reported and count as missing', () => {
  const Shop = record('Shop', { name: text('Shop'), buttons: listOf(Button)([]), side: Side('left') });
  const reportedErrors: unknown[] = [];
  // Three of the five buttons survive. The wrong label and the bare string remove their entries,
  // while the wrong action only counts as no value. The 5 under `style` causes no error, because
  // the own key of a field with aliases is ignored.
  const buttons = [
    {
      ...plain,
      style: 5,
      styleOverrides: { size: 'secret', side: 'right' },
      tags: ['a', []],
      extra: { a: 'secret', b: 2 },
    },
    { ...plain, label: { secret: true } },
    'secret',
    { ...plain, action: {} },
    plain,
  ];
  const shop = Shop.read({ name: ['secret'], side: 'secret', buttons }, (error) => reportedErrors.push(error));
  expect(shop).toEqual(
    Shop.read({
      buttons: [{ ...plain, styleOverrides: { side: 'right' }, tags: ['a'], extra: { b: 2 } }, plain, plain],
    }),
  );
  // Errors come in the order of the document's keys. They name the type of a wrong value but never
  // quote it, so 'secret' must not appear.
  expect(reportedErrors.map((error) => (error as Error).stack)).toEqual([
    'ReadError: name: Expected a string, found an array.',
    'ReadError: side: It is not one of the supported values: left, right',
    'ReadError: buttons.0.styleOverrides.size: Expected a number, found a string.',
    'ReadError: buttons.0.tags.1: Expected a string, found an array.',
    'ReadError: buttons.0.extra.a: Expected an integer, found a string.',
    'ReadError: buttons.1.label: Expected a string, found an object.',
    'ReadError: buttons.2: Expected an object, found a string.',
    'ReadError: buttons.3.action: Expected a string, found an object.',
  ]);
  // There is no record to fall back to if the whole document has the wrong type, so this throws
  // despite the report function.
  expect(() => Shop.read([], () => {})).toThrow('Expected an object, found an array.');
});

test('the stack of a ReadError contains its message, also in Firefox', () => {
  const { prepareStackTrace } = Error;
  // Restores the global hook even if the test fails, so that later tests get normal stacks.
  onTestFinished(() => void Object.assign(Error, { prepareStackTrace }));
  // V8 uses the result of this hook as the stack. Like a stack in Firefox, it has no message.
  Error.prepareStackTrace = () => 'parseJson@values.js:1:1';
  expect(() => parseJsonOrThrow('{')).toThrow(expect.objectContaining({ stack: 'ReadError: Invalid JSON.' }));
});

test('a wrong value also removes its record if the field is essential', () => {
  const Step = record('Step', {
    by: essential(real(1)),
    next: essential(listOf(real)([])),
    note: text(),
  });
  const Sum = record('Sum', { steps: listOf(Step)([]), places: listWithGapsOf(text)([]), factor: required(real(2)) });
  const reportedErrors: unknown[] = [];
  // The first two steps are dropped because an essential field is wrong. The third only loses its
  // note, and the empty one is kept, because essential fields may be missing if they aren't
  // required.
  const steps = [{ by: 'x' }, { next: [1, 'x'] }, { note: {} }, {}];
  const sum = Sum.read({ steps, places: ['a', {}, 'c'] }, (error) => reportedErrors.push((error as ReadError).path));
  expect(sum).toEqual(Sum.read({ steps: [{}, {}], places: ['a', null, 'c'], factor: 2 }, () => {}));
  // The empty path belongs to the missing `factor`. It comes first because required keys are
  // checked before any value is read.
  expect(reportedErrors).toEqual(['', 'steps.0.by', 'steps.1.next.1', 'steps.2.note', 'places.1']);
});

test('writes the fields in the order of the record', () => {
  // The document starts with `extra` and ends with `action`, but writing follows the field order
  // of the record. `action` has no value and is left out.
  const button = Button.read({ extra: {}, styleOverrides: { side: 'right' }, ...plain });
  expect(JSON.stringify(Button.write(button))).toBe(
    '{"label":"Pay","style":{"size":32,"side":"right"},"tags":[],"extra":{}}',
  );
  const fields = { tags: listOf(text)([]), label: text() };
  expect(record('', fields, { writeNull: true }).write({ tags: [], label: undefined })).toEqual({
    tags: [],
    label: null,
  });
  expect(record('', fields, { dropEmptyLists: true }).write({ tags: [], label: 'a' })).toEqual({ label: 'a' });
});

test('compares the values and the type of records', () => {
  const same = record('Other', Style.fields);
  expect(deepEqual(Style.read({}), Style.read({ size: 32 }))).toBe(true);
  // All properties are equal here. Only the definitions under the symbol key differ, by their
  // names.
  expect(deepEqual(Style.read({}), same.read({}))).toBe(false);
  expect(deepEqual({ a: [1, { b: Number.NaN }] }, { a: [1, { b: Number.NaN }] })).toBe(true);
  // Both objects have one key, and reading the other's key gives undefined too, so only the check
  // for an own key tells them apart.
  expect(deepEqual({ a: undefined }, { b: undefined })).toBe(false);
  expect(deepEqual([1], { 0: 1 })).toBe(false);
  const entries = Array.from({ length: 200 }, (_, index) => [`key ${index}`, [index, `value ${index}`]]);
  expect(hashValue(Object.fromEntries(entries))).toBe(hashValue(Object.fromEntries(entries.toReversed())));
  // The hash of 2 is one more than that of 1. The first item is multiplied by 31 and the last
  // isn't, so swapping them changes the result by 30.
  expect(hashValue([1, 2])).not.toBe(hashValue([2, 1]));
});

test('copies a record with changed fields, and formats it as text', () => {
  // The undefined `side` keeps 'right'. The copy also takes over the definition, without which the
  // comparison below would fail.
  const style = copyWith(Style.read({ side: 'right' }), { size: 8, side: undefined });
  expect(Style.format(style)).toBe('Style(size: 8.0, side: Side.right)');
  expect(deepEqual(style, Style.read({ size: 8, side: 'right' }))).toBe(true);
});

test('prepares a document before reading it, without changing the document', () => {
  const Flag = prepared(record('Flag', { on: boolean(false) }), ({ off }) => ({ on: off === false }));
  // Frozen, so that any write to the document would throw.
  const document = Object.freeze({ off: false });
  expect(Flag.read(document).on).toBe(true);
  expect(Flag.readGiven(document)).toEqual({ on: true });
  // `prepare` must be skipped for a number. Destructuring 5 gives no `off`, so it would return a
  // valid document and hide the error.
  expect(() => Flag.read(5)).toThrow('Expected an object, found a number.');
});

test('treats "__proto__" and "constructor" as normal names', () => {
  const Any = record('Any', { values: mapOf(anyValue)() });
  // `JSON.parse` creates "__proto__" as an own key, whereas an object literal would set the
  // prototype.
  const document = JSON.parse('{"__proto__":{"values":{"a":1}},"values":{"__proto__":{"b":2},"constructor":3}}');
  const { values = {} } = Any.read(document);
  expect(Object.keys(values)).toEqual(['__proto__', 'constructor']);
  expect(Object.getPrototypeOf(values)).toBe(Object.prototype);
  // If the key were assigned as a prototype while reading, `values` would be inherited from it and
  // wrongly found.
  expect(Any.read(JSON.parse('{"__proto__":{"values":{"a":1}}}')).values).toBeUndefined();
});
