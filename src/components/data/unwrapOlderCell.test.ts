import { expect, test } from 'vitest';
import { NodeDefinition } from '../../engine/nodes/node';
import { createRegistryWithFirstPageLoaded } from '../registry';
import { unwrapOlderCell } from './unwrapOlderCell';

const child = { type: 'text', parameters: { text: 'Hello' } };

test.each<[type: string | undefined, shown: 'child' | 'cell']>([
  [undefined, 'child'],
  ['tableCell', 'child'],
  ['oldTableCell', 'child'],
  ['gestureDetector', 'cell'],
  ['carousel', 'cell'],
])('for a cell of the type %s with a child, a table shows the %s', (type, shown) => {
  const cell = NodeDefinition.read({ type, parameters: { child } });
  expect(unwrapOlderCell(cell, createRegistryWithFirstPageLoaded())).toEqual(
    shown === 'child' ? NodeDefinition.read(child) : cell,
  );
});
