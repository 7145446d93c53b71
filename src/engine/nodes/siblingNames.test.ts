/*
 * Passes two versions of a list through one `SiblingNames` and checks which names carry over. In
 * each case the last list gives, per node of the new version, the index of the earlier node whose
 * name it got, or undefined for a newly made name.
 */
import { expect, test } from 'vitest';
import { NodeDefinition } from './node';
import { SiblingNames } from './siblingNames';

const node = (type: string, more: object = {}) => NodeDefinition.read({ type, ...more });
const field = (formId: string) => node('inputText', { parameters: { formId } });
/**
 * Both options share the form id "pay", so they stay distinguishable only because the value is
 * compared together with the form id.
 */
const option = (value: string) => node('optionSelect', { parameters: { formId: 'pay', value } });

test.each<[what: string, before: NodeDefinition[], after: NodeDefinition[], kept: (number | undefined)[]]>([
  ['fields below a new one', [field('a'), field('b')], [field('c'), field('a'), field('b')], [undefined, 0, 1]],
  ['options of one choice, sorted', [option('card'), option('cash')], [option('cash'), option('card')], [1, 0]],
  ['nodes with keys', [node('a', { key: '1' }), node('a', { key: '2' })], [node('a', { key: '2' })], [1]],
  ['several of one name', [field('a'), field('a')], [field('a'), field('b'), field('a')], [0, undefined, 1]],
  [
    'switches that nothing tells apart',
    [node('toggle'), node('toggle')],
    [node('text'), node('toggle'), node('toggle')],
    [undefined, 0, 1],
  ],
  ['the place of what has gone', [node('text'), node('toggle')], [node('icon'), node('toggle')], [0, 1]],
])('%s keep what they have', (_, before, after, kept) => {
  const names = new SiblingNames();
  const first = names.of(before);
  const next = names.of(after);
  // In the first case the names go from "0", "1" to "2", "0", "1", which reads as undefined, 0, 1.
  expect(next.map((name) => (first.includes(name) ? first.indexOf(name) : undefined))).toEqual(kept);
  expect(new Set(next).size).toBe(after.length);
  // Drawing the same once more changes nothing.
  expect(names.of(after)).toEqual(next);
});
