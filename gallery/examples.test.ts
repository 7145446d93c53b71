import { expect, test } from 'vitest';
import { CallParameters, steers } from '../src/engine/actions/callParameters';
import type { ComponentType } from '../src/engine/nodes/registry';
import { isMap, type JsonMap, map } from '../src/records/kinds';
import { equal } from '../src/records/values';
import { actionNames, findAction } from '../src/services/actions/handlers';
import { findTopic, groups, registry } from './catalogue';
import { chapterNames } from './chapters';

const names = [...groups.values()].flat().filter((name) => name !== 'tokens');

test('every component type has a page, its own or that of its other name', async () => {
  await Promise.all(registry.types.map((type) => registry.load(type)));
  const told = names.map((name) => registry.find(name));
  expect(registry.types.filter((type) => !told.includes(registry.find(type)))).toEqual([]);
});

test.each(['', ...chapterNames])('the links of the chapter "%s" lead somewhere', async (name) => {
  const pieces = (await findTopic(name))?.pieces ?? [];
  const links = pieces.flatMap((piece) =>
    'html' in piece ? [...piece.html.matchAll(/href="\/gallery\/([^"]*)"/g)] : [],
  );
  const wrong = links.flatMap(([, other = '']) => ([...names, 'tokens'].includes(other) ? [] : other));
  expect({ isWritten: pieces.length > 0, wrong }).toEqual({ isWritten: true, wrong: [] });
});

/** Any component takes them, too. */
const common = ['context', 'padding', 'paddingTop', 'paddingBottom', 'paddingLeft', 'paddingRight'];

test('every action has a page, and all that do something have an example', async () => {
  const told = await Promise.all(actionNames.map(async (name) => [name, await findTopic(name)] as const));
  const poor = told.filter(([, topic]) => {
    const isIdle = /^Does nothing|^Only builds/.test(topic?.about ?? '');
    return !topic?.about || (!isIdle && Object.keys(topic.examples).length === 0);
  });
  expect(poor.map(([name]) => name)).toEqual([]);
});

test('tables tell of parameters that several actions share, and of the type of an action', async () => {
  const told = async (name: string) => {
    const [table] = (await findTopic(name))?.tables ?? [];
    return table?.properties.map((property) => [property.name, property.about !== undefined]);
  };
  const shared = ['url', 'type', '*'].map((name) => [name, true]);
  expect(await told('action:fetch_or_reload')).toEqual(shared);
  expect(await told('action:change_country')).toEqual([['country', true], ...shared]);
  expect(await told('action')).toContainEqual(['type', true]);
});

test.each(names)('the examples of "%s" use properties that there are', async (name) => {
  const unknown: string[] = [];
  const visit = async (value: unknown): Promise<void> => {
    if (typeof value !== 'object' || value === null) return;
    if (isMap(value) && typeof value.url === 'string') {
      unknown.push(...(await idleParameters(value.url, value.parameters)).map((key) => `${value.url}: ${key}`));
    } else if (isMap(value) && typeof value.type === 'string' && isMap(value.parameters)) {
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

/** What an action of the app is given and doesn't know, or lacks. */
async function idleParameters(url: string, parameters: unknown = {}): Promise<string[]> {
  const { fields } = (await findAction(url))?.table ?? {};
  if (!fields) return [];
  const given = Object.keys(map.read(parameters));
  const missing = Object.keys(fields).filter((key) => fields[key]?.required && !given.includes(key));
  const idle = given.filter((key) => !('*' in fields || key in fields || key in CallParameters.fields || steers(key)));
  return [...missing, ...idle];
}

/** The keys that no table has, and that change nothing. */
function idleKeys({ definition, older }: ComponentType, parameters: JsonMap): string[] {
  const spellings = Object.values(definition.fields).flatMap((field) => field.spellings ?? []);
  const known = [...common, ...Object.keys({ ...definition.fields, ...older?.record.fields }), ...spellings];
  return Object.keys(parameters).filter((key) => {
    const { [key]: _, ...others } = parameters;
    return !known.includes(key) && equal(definition.read(parameters), definition.read(others));
  });
}
