import { expect, test } from 'vitest';
import type { ComponentType } from '../src/engine/nodes/registry';
import { isMap, type JsonMap } from '../src/records/kinds';
import { equal } from '../src/records/values';
import { findTopic, groups, registry } from './catalogue';

const names = [...groups.values()].flat().filter((name) => name !== 'tokens');

test('every component type has a page, its own or that of its other name', async () => {
  await Promise.all(registry.types.map((type) => registry.load(type)));
  const told = names.map((name) => registry.find(name));
  expect(registry.types.filter((type) => !told.includes(registry.find(type)))).toEqual([]);
});

/** Any component takes them, too. */
const common = ['context', 'padding', 'paddingTop', 'paddingBottom', 'paddingLeft', 'paddingRight'];

test.each(names)('the examples of "%s" use properties that there are', async (name) => {
  const unknown: string[] = [];
  const visit = async (value: unknown): Promise<void> => {
    if (typeof value !== 'object' || value === null) return;
    if (isMap(value) && typeof value.type === 'string' && isMap(value.parameters)) {
      await registry.load(value.type);
      const component = registry.find(value.type);
      const idle = component && !component.handOver ? idleKeys(component, value.parameters) : [];
      unknown.push(...idle.map((key) => `${value.type}: ${key}`));
    }
    for (const inner of Object.values(value)) await visit(inner);
  };
  await visit((await findTopic(name))?.examples);
  expect(unknown).toEqual([]);
});

/** The keys that no table has, and that change nothing. */
function idleKeys({ definition, older }: ComponentType, parameters: JsonMap): string[] {
  const spellings = Object.values(definition.fields).flatMap((field) => field.spellings ?? []);
  const known = [...common, ...Object.keys({ ...definition.fields, ...older?.record.fields }), ...spellings];
  return Object.keys(parameters).filter((key) => {
    const { [key]: _, ...others } = parameters;
    return !known.includes(key) && equal(definition.read(parameters), definition.read(others));
  });
}
