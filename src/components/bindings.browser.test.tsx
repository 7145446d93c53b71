import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import type { Examples } from '../../sample-backend/nodes';
import { ReactiveValue } from '../engine/nodes/reactiveValue';
import { isMap } from '../records/codecs';
import { components, drawNodes } from './testing';

const files = import.meta.glob<Examples>('./*/examples/*.ts', { eager: true, import: 'examples' });

/** The first example of each component, once for each of its properties that can follow the page's state. */
const cases = Object.values(files).flatMap((examples) => {
  const [node] = Object.values(examples).flatMap((example) => ('body' in example ? [] : example));
  const { type, parameters } = node ?? {};
  if (!isMap(parameters)) return [];
  return Object.keys(parameters).flatMap((key) => {
    const value = parameters[key];
    const context = { id: 'own', contextData: [{ path: 'held', value }] };
    const bound = { ...parameters, context, [key]: { value, values: value, reactivePath: 'held' } };
    return follows(type, bound, key) ? [[`${type}, ${key}`, { ...node, parameters: bound }, value] as const] : [];
  });
});

test.each(cases)('%s: what can’t be drawn for a moment comes back with the next good value', (_, node, value) => {
  const { element, states, problems, remove } = drawNodes([node]);
  const hold = (held: unknown) => flushSync(() => states.findOwnOrLatestState('own')?.set('held', held));
  const shape = () => [element.textContent, element.querySelectorAll('*').length];
  const first = shape();
  for (const odd of [null, 'odd', [], { odd: [true] }]) {
    hold(odd);
    hold(value);
    expect(shape(), `after ${JSON.stringify(odd)}`).toEqual(first);
  }
  expect(problems.map(({ error }) => String(error)).filter((error) => error.startsWith('TypeError'))).toEqual([]);
  remove();
});

function follows(type = '', parameters: object, key: string): boolean {
  try {
    const record = components.findLoaded(type)?.definition.read(parameters);
    return Reflect.get(record ?? {}, key) instanceof ReactiveValue;
  } catch {
    return false;
  }
}
