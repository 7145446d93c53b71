/*
 * Runs remapping rules against small events and compares the whole event afterwards, so unwanted
 * changes to other properties show up too. A separate test covers a conversion that throws.
 */
import { expect, test } from 'vitest';
import { addConvertedValuesToTargetProperty, RemappingRule } from './remapping';

const products = [{ sku: 'A' }, { sku: 'B' }];

// In the second row, "X, ,Y" loses its blank entry when "A" is added, giving "X,Y,A", and then "B"
// follows.
test.each([
  [{ products }, { propertyName: 'products/sku', idListField: 'skus' }, { products, skus: ['A', 'B'] }],
  [
    { products, skus: 'X, ,Y' },
    { propertyName: 'products/sku', aggregatedIdField: 'skus' },
    { products, skus: 'X,Y,A,B' },
  ],
  [
    { products },
    { propertyName: 'products/sku', rootLevelAttribute: 'items', remappedName: 'id' },
    { products, items: [{ id: 'A' }, { id: 'B' }] },
  ],
  [
    { products, items: [{ id: 'A' }, { id: 'B' }] },
    { propertyName: 'products/sku', rootLevelAttribute: 'items', remappedName: 'qty' },
    {
      products,
      items: [
        { id: 'A', qty: 'A' },
        { id: 'B', qty: 'B' },
      ],
    },
  ],
  [
    { order: { total: '12.5' } },
    { propertyName: 'order/total', remappedName: 'revenue', valueType: 'double' },
    { order: { total: '12.5', revenue: 12.5 } },
  ],
  [{ a: 'yes' }, { propertyName: 'a', remappedName: 'b', valueType: 'bool' }, { a: 'yes', b: undefined }],
  [{ a: 1 }, { propertyName: 'b/c', remappedName: 'd' }, { a: 1 }],
])('changes %j with the rule %j to %j', (properties, rule, remapped) => {
  // The function changes its argument, and the rows share `products` with their expected results,
  // so a change there would otherwise go unnoticed.
  const copy = structuredClone(properties);
  addConvertedValuesToTargetProperty(copy, RemappingRule.read(rule));
  // `toEqual` treats an undefined property like a missing one, so `b: undefined` also matches an
  // absent `b`.
  expect(copy).toEqual(remapped);
});

test('throws an error if a value is not a number', () => {
  // "1.5" is a finite number but not an integer, so "double" would accept it.
  const rule = RemappingRule.read({ propertyName: 'a', remappedName: 'b', valueType: 'int' });
  expect(() => addConvertedValuesToTargetProperty({ a: '1.5' }, rule)).toThrow('the type "int"');
});
