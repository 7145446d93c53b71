import { expect, test } from 'vitest';
import type { Examples } from '../../sample-backend/nodes';
import { findComponentAndReadNode } from '../engine/nodes/componentRegistry';
import { NodeDefinition } from '../engine/nodes/node';
import { isMap, type JsonMap } from '../records/codecs';
import type { ReadError } from '../records/errors';
import { deepEqual } from '../records/values';
import { createRegistryWithFirstPageLoaded } from './registry';

const files = import.meta.glob<Examples>('./*/examples/*.ts', { eager: true, import: 'examples' });

const registry = createRegistryWithFirstPageLoaded();
await Promise.all(registry.types.map((type) => registry.load(type)));

/** These take any value, or are read when they are drawn: the steps of a tracker, say, are components themselves. */
const taken =
  /\b(value|selectedValue|groupValue|data|geojsonString)$|padding\w*$|^tracker\.steps|\.(validators|inputFormatters)\.|^product\w+\.(initialValues|data)\./i;

test('a value of another kind costs nothing else, and is told once by its name, in every component', () => {
  const wrong: string[] = [];
  const seen = new Set<string>();
  for (const { type, parameters } of nodesIn(files)) {
    for (const path of registry.findLoaded(type) ? placesIn(parameters) : []) {
      const name = [type, ...path.filter((key) => Number.isNaN(Number(key)))].join('.');
      if (seen.has(name)) continue;
      seen.add(name);
      const whole = read(type, parameters);
      const odd = read(
        type,
        withValue(parameters, path, (given) => (isMap(given) ? ['odd'] : { odd: ['odd'] })),
      );
      const changed = ({ record }: typeof odd) =>
        Object.keys(whole.record).filter((key) => !deepEqual(record[key], whole.record[key]));
      // What an older name stands for goes with it, and so does all that makes no sense without the value.
      const others = changed(odd).filter((key) => key !== path[0]);
      const less =
        others.length > 0
          ? read(
              type,
              withValue(parameters, path.slice(0, 1), () => undefined),
            )
          : odd;
      const lost = others.filter((key) => !changed(less).includes(key));
      if (lost.length > 0) wrong.push(`${name} costs ${lost}`);
      if (odd.told.length === 0 ? !taken.test(name) : odd.told.length > 1 || !odd.told[0]?.endsWith(path.at(-1) ?? ''))
        wrong.push(`${name} is told as ${odd.told}`);
    }
  }
  expect(seen.size).toBeGreaterThan(500);
  expect(wrong).toEqual([]);
});

/** An empty record where the component makes no sense. */
function read(type: string, parameters: JsonMap): { readonly record: JsonMap; readonly told: readonly string[] } {
  const told = new Set<string>();
  const tell = (error: unknown) => void told.add((error as ReadError).path || String(error));
  try {
    const { record } = findComponentAndReadNode(registry, NodeDefinition.read({ type, parameters }), [], tell);
    return { record: record as unknown as JsonMap, told: [...told] };
  } catch (error) {
    tell(error);
    return { record: {}, told: [...told] };
  }
}

/** All nodes in a document, whatever holds them. */
function nodesIn(value: unknown): readonly { readonly type: string; readonly parameters: JsonMap }[] {
  if (typeof value !== 'object' || value === null) return [];
  const { type, parameters } = value as JsonMap;
  const own = typeof type === 'string' && isMap(parameters) ? [{ type, parameters }] : [];
  return [...own, ...Object.values(value).flatMap(nodesIn)];
}

/** Each value among a node's parameters. What is in another node is its own business. */
function placesIn(value: unknown): readonly (readonly string[])[] {
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([key, inner]) => {
    const isNode = isMap(inner) && typeof inner.type === 'string' && isMap(inner.parameters);
    return inner === undefined ? [] : [[key], ...(isNode ? [] : placesIn(inner)).map((path) => [key, ...path])];
  });
}

function withValue<T>(document: T, [key, ...rest]: readonly string[], change: (given: unknown) => unknown): T {
  if (key === undefined) return change(document) as T;
  const changed = withValue((document as JsonMap)[key], rest, change);
  return (Array.isArray(document) ? document.with(Number(key), changed) : { ...document, [key]: changed }) as T;
}
