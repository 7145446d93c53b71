import { expect, test } from 'vitest';
import type { Examples } from '../../sample-backend/nodes';
import { chooseComponentAndReadNode } from '../engine/nodes/componentRegistry';
import { NodeDefinition } from '../engine/nodes/node';
import { isMap, type JsonMap } from '../records/codecs';
import type { ReadError } from '../records/errors';
import { deepEqual } from '../records/values';
import { createRegistryWithFirstPageLoaded } from './registry';

const files = import.meta.glob<Examples>('./*/examples/*.ts', { eager: true, import: 'examples' });

const registry = createRegistryWithFirstPageLoaded();
await Promise.all(registry.types.map((type) => registry.loadIfNotLoaded(type)?.loaded));

/** Properties that accept any value, or are only read when they are drawn, such as the steps of a tracker. */
const acceptedAnywhere =
  /\b(value|selectedValue|groupValue|data|geojsonString)$|padding\w*$|^tracker\.steps|\.(validators|inputFormatters)\.|^product\w+\.(initialValues|data)\./i;

test('a value of the wrong type is reported once with its name, and no other property of the component is lost', () => {
  const failures: string[] = [];
  const seen = new Set<string>();
  for (const { type, parameters } of findNodes(files)) {
    for (const path of registry.findLoaded(type) ? findPaths(parameters) : []) {
      const name = [type, ...path.filter((key) => Number.isNaN(Number(key)))].join('.');
      if (seen.has(name)) continue;
      seen.add(name);
      const complete = read(type, parameters);
      const withWrongValue = read(
        type,
        withValue(parameters, path, (given) => (isMap(given) ? ['odd'] : { odd: ['odd'] })),
      );
      const changedKeys = ({ record }: typeof withWrongValue) =>
        Object.keys(complete.record).filter((key) => !deepEqual(record[key], complete.record[key]));
      // A wrong value may only remove other properties that are also missing without the value, for example because
      // they are derived from it.
      const otherChanges = changedKeys(withWrongValue).filter((key) => key !== path[0]);
      const withoutValue =
        otherChanges.length > 0
          ? read(
              type,
              withValue(parameters, path.slice(0, 1), () => undefined),
            )
          : withWrongValue;
      const lost = otherChanges.filter((key) => !changedKeys(withoutValue).includes(key));
      if (lost.length > 0) failures.push(`${name} loses ${lost}`);
      if (
        withWrongValue.reported.length === 0
          ? !acceptedAnywhere.test(name)
          : withWrongValue.reported.length > 1 || !withWrongValue.reported[0]?.endsWith(path.at(-1) ?? '')
      )
        failures.push(`${name} is reported as ${withWrongValue.reported}`);
    }
  }
  expect(seen.size).toBeGreaterThan(500);
  expect(failures).toEqual([]);
});

/** Reads the parameters of a component. The record is empty if the component can't be drawn with them. */
function read(type: string, parameters: JsonMap): { readonly record: JsonMap; readonly reported: readonly string[] } {
  const reported = new Set<string>();
  const report = (error: unknown) => void reported.add((error as ReadError).path || String(error));
  try {
    const { record } = chooseComponentAndReadNode(registry, NodeDefinition.read({ type, parameters }), [], report);
    return { record: record as unknown as JsonMap, reported: [...reported] };
  } catch (error) {
    report(error);
    return { record: {}, reported: [...reported] };
  }
}

/** Returns all nodes in a document, at any depth. */
function findNodes(value: unknown): readonly { readonly type: string; readonly parameters: JsonMap }[] {
  if (typeof value !== 'object' || value === null) return [];
  const { type, parameters } = value as JsonMap;
  const node = typeof type === 'string' && isMap(parameters) ? [{ type, parameters }] : [];
  return [...node, ...Object.values(value).flatMap(findNodes)];
}

/**
 * Returns the paths of all values among a node's parameters. Nested nodes are left out, because they are tested
 * themselves.
 */
function findPaths(value: unknown): readonly (readonly string[])[] {
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([key, inner]) => {
    const isNode = isMap(inner) && typeof inner.type === 'string' && isMap(inner.parameters);
    return inner === undefined ? [] : [[key], ...(isNode ? [] : findPaths(inner)).map((path) => [key, ...path])];
  });
}

function withValue<T>(document: T, [key, ...rest]: readonly string[], change: (given: unknown) => unknown): T {
  if (key === undefined) return change(document) as T;
  const changed = withValue((document as JsonMap)[key], rest, change);
  return (Array.isArray(document) ? document.with(Number(key), changed) : { ...document, [key]: changed }) as T;
}
