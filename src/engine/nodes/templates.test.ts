/*
 * Stores one template, refers to it from a node by name and version, and checks the copies that
 * come out. The cases cover variables and their defaults, variants chosen by conditions, and
 * templates nested in the parameters of another node.
 */
import { expect, test } from 'vitest';
import type { JsonMap } from '../../records/codecs';
import { NodeDefinition } from './node';
import { fillTemplateOrThrow, replaceEachTemplateWithFilledCopies, StoredTemplate } from './templates';

const identity = { name: 'product', version: '1' };

function store(type: string, parameters: JsonMap): readonly StoredTemplate[] {
  return [StoredTemplate.read({ identity, value: { type, parameters } })];
}

/** Stores a template with these parameters, and expands it once for each set of variables. */
function expand(parameters: JsonMap, variableSets: readonly JsonMap[], conditions?: readonly Record<string, string>[]) {
  // Reads a new node for each call, because filled copies are remembered per node. Only the
  // parameters of the copies are returned, so these cases don't cover types and keys.
  const node = NodeDefinition.read({ template: { identity, parameters: variableSets, conditions } });
  return fillTemplateOrThrow(store('card', parameters), node).map(({ parameters }) => parameters);
}

const name = { templateVariableName: 'name', value: 'Water' };

// The "constructor" case holds because only the variables' own properties count, not inherited
// ones. In the last case the list item itself is a variable object: items are filled as maps,
// which replaces variables in their values but not the item as a whole.
test.each<[what: string, parameters: JsonMap, variables: JsonMap, expanded: JsonMap]>([
  ['a variable', { text: name }, { name: 'Juice' }, { text: 'Juice' }],
  ['the default of a missing variable', { text: name }, {}, { text: 'Water' }],
  [
    'the default when a variable has the name of an object method',
    { text: { ...name, templateVariableName: 'constructor' } },
    {},
    { text: 'Water' },
  ],
  [
    'a bound variable and keeps its binding',
    { text: { ...name, reactivePath: 'chosen' } },
    { name: 'Juice' },
    { text: { value: 'Juice', reactivePath: 'chosen' } },
  ],
  [
    'variables of objects in a list',
    { children: [null, { text: name }] },
    { name: 'Juice' },
    { children: [null, { text: 'Juice' }] },
  ],
  [
    'variables in a default',
    { child: { templateVariableName: 'child', value: { text: name } } },
    {},
    { child: { text: 'Water' } },
  ],
  [
    'only objects in lists, not strings and variables directly in them',
    { titles: ['name', name] },
    { name: 'Juice' },
    { titles: ['name', name] },
  ],
])('fills in %s', (_, parameters, variables, expanded) => {
  expect(expand(parameters, [variables])).toEqual([expanded]);
});

test('expands a template once for each set of variables, with the conditions at the same index', () => {
  // The first copy selects "new" and gets "red". The second selects "constructor", which is not an
  // own key of the variants, so its color is undefined. The third has no conditions at its index
  // and keeps the whole object.
  const color = { templateConditionName: 'state', value: { sold: 'grey', new: 'red' } };
  const conditions = [{ state: 'new' }, { state: 'constructor' }];
  expect(expand({ color, text: name }, [{ name: 'A' }, { name: 'B' }, { name: 'C' }], conditions)).toEqual([
    { color: 'red', text: 'A' },
    { color: undefined, text: 'B' },
    { color, text: 'C' },
  ]);
});

test('replaces templates inside parameters without changing the original document', () => {
  const stored = store('text', { text: name });
  const templateNode = (...parameters: JsonMap[]) => ({ template: { identity, parameters } });
  const other = { type: 'divider' };
  // The first template in the list becomes two copies, the second has no sets of variables and
  // disappears, and the one under `child` is replaced by its first copy. The stored template has
  // no key of its own, so the copies in the list take "row" from the node and add their index.
  const parameters = {
    titles: ['A'],
    children: [other, { key: 'row', ...templateNode({ name: 'A' }, {}) }, templateNode()],
    child: templateNode({ name: 'B' }),
  };
  // A deep copy is needed here: comparing `parameters` with itself would pass even after a nested
  // object had been changed.
  const before = structuredClone(parameters);
  const text = (text: string, key?: string) => ({ type: 'text', key, parameters: { text } });
  expect(replaceEachTemplateWithFilledCopies(stored, parameters)).toEqual({
    titles: ['A'],
    children: [other, text('A', 'row_0'), text('Water', 'row_1')],
    child: text('B'),
  });
  expect(parameters).toEqual(before);
});
