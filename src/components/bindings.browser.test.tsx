/*
 * Checks that drawn components recover from bad state. The cases are built while the module loads:
 * the first node of each examples module is copied once per parameter, with that parameter bound
 * to the state path `held`. `canBeBound` keeps the copies whose definition reads the parameter as
 * a `ReactiveValue`. Each test then draws one copy and alternates invalid and valid values in the
 * same drawing.
 */
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import type { Examples } from '../../sample-backend/nodes';
import { ReactiveValue } from '../engine/nodes/reactiveValue';
import { isMap } from '../records/codecs';
import { components, drawNodes } from './testing';

const files = import.meta.glob<Examples>('./*/examples/*.ts', { eager: true, import: 'examples' });

/** The first example of each component, once for each property that can be bound to the page's state. */
const cases = Object.values(files).flatMap((examples) => {
  const [node] = Object.values(examples).flatMap((example) => ('body' in example ? [] : example));
  const { type, parameters } = node ?? {};
  if (!isMap(parameters)) return [];
  return Object.keys(parameters).flatMap((key) => {
    const value = parameters[key];
    // The state starts with the example's own value, so the first drawing is the valid one that
    // later drawings are compared with.
    const context = { id: 'own', contextData: [{ path: 'held', value }] };
    const bound = { ...parameters, context, [key]: { value, values: value, reactivePath: 'held' } };
    // `flatMap` removes the outer array, which leaves one tuple per case for `test.each` to spread
    // into the arguments.
    return canBeBound(type, bound, key) ? [[`${type}, ${key}`, { ...node, parameters: bound }, value] as const] : [];
  });
});

test.each(cases)(
  '%s: after an invalid value in the page’s state, the next valid one is drawn again',
  (_, node, value) => {
    const { element, states, problems, remove } = drawNodes([node]);
    // Without `flushSync`, React could batch both updates and never draw the invalid value.
    const setStateValue = (stateValue: unknown) =>
      flushSync(() => states.findOrCreateDeclaredState('own')?.set('held', stateValue));
    const describeContent = () => [element.textContent, element.querySelectorAll('*').length];
    const first = describeContent();
    for (const invalid of [null, 'odd', [], { odd: [true] }]) {
      setStateValue(invalid);
      setStateValue(value);
      expect(describeContent(), `after ${JSON.stringify(invalid)}`).toEqual(first);
    }
    // Other reported problems are allowed here; only a `TypeError` fails the test.
    expect(problems.map(({ error }) => String(error)).filter((error) => error.startsWith('TypeError'))).toEqual([]);
    remove();
  },
);

function canBeBound(type = '', parameters: object, key: string): boolean {
  try {
    const record = components.findLoaded(type)?.definition.read(parameters);
    return Reflect.get(record ?? {}, key) instanceof ReactiveValue;
  } catch {
    // A definition that throws on the bound parameters counts as not bindable, so that key gets no
    // test.
    return false;
  }
}
