import { expect, test } from 'vitest';
import type { JsonMap } from '../../records/codecs';
import { NodeDefinition } from './node';
import { expandInnerTemplates, expandTemplate, StoredTemplate } from './templates';

const identity = { name: 'product', version: '1' };

function store(type: string, parameters: JsonMap): readonly StoredTemplate[] {
  return [StoredTemplate.read({ identity, value: { type, parameters } })];
}

/** A template with these parameters, drawn once for each set of variables. */
function draw(parameters: JsonMap, uses: readonly JsonMap[], conditions?: readonly Record<string, string>[]) {
  const node = NodeDefinition.read({ template: { identity, parameters: uses, conditions } });
  return expandTemplate(store('card', parameters), node).map(({ parameters }) => parameters);
}

const name = { templateVariableName: 'name', value: 'Water' };

test.each<[what: string, parameters: JsonMap, variables: JsonMap, filled: JsonMap]>([
  ['a variable', { text: name }, { name: 'Juice' }, { text: 'Juice' }],
  ['its default', { text: name }, {}, { text: 'Water' }],
  ['only own variables', { text: { ...name, templateVariableName: 'constructor' } }, {}, { text: 'Water' }],
  [
    'a bound variable, which stays bound',
    { text: { ...name, reactivePath: 'chosen' } },
    { name: 'Juice' },
    { text: { value: 'Juice', reactivePath: 'chosen' } },
  ],
  [
    'variables in the maps of a list',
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
  ['no texts in lists', { titles: ['name', name] }, { name: 'Juice' }, { titles: ['name', name] }],
])('fills in %s', (_, parameters, variables, filled) => {
  expect(draw(parameters, [variables])).toEqual([filled]);
});

test('draws a template once for each set of variables, with the conditions of the same place', () => {
  const color = { templateConditionName: 'state', value: { sold: 'grey', new: 'red' } };
  const conditions = [{ state: 'new' }, { state: 'constructor' }];
  expect(draw({ color, text: name }, [{ name: 'A' }, { name: 'B' }, { name: 'C' }], conditions)).toEqual([
    { color: 'red', text: 'A' },
    { color: undefined, text: 'B' },
    { color, text: 'C' },
  ]);
});

test('expands templates inside parameters in their place and leaves the document alone', () => {
  const stored = store('text', { text: name });
  const uses = (...parameters: JsonMap[]) => ({ template: { identity, parameters } });
  const other = { type: 'divider' };
  const parameters = {
    titles: ['A'],
    children: [other, { key: 'row', ...uses({ name: 'A' }, {}) }, uses()],
    child: uses({ name: 'B' }),
  };
  const before = structuredClone(parameters);
  const text = (text: string, key?: string) => ({ type: 'text', key, parameters: { text } });
  expect(expandInnerTemplates(stored, parameters)).toEqual({
    titles: ['A'],
    children: [other, text('A', 'row_0'), text('Water', 'row_1')],
    child: text('B'),
  });
  expect(parameters).toEqual(before);
});
