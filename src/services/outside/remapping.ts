import { isMap, listOf, map, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';

/** Puts a value of an event's properties where the attribution service expects it. */
export const RemappingRule = record('RemappingRule', {
  /** The way to the value: "products/sku". A list on the way is followed into each of its elements. */
  propertyName: text(''),
  remappedName: text(''),
  valueType: text(),
  /** Each of these three names a property that collects the values; without one they stay where they were found. */
  idListField: text(),
  aggregatedIdField: text(),
  rootLevelAttribute: text(),
  aggregatedSeparator: text(','),
});
export type RemappingRule = RecordOf<typeof RemappingRule>;

type Properties = Record<string, unknown>;

/** Changes the properties in place. */
export function remapProperties(properties: Properties, rule: RemappingRule): void {
  follow(properties, rule.propertyName.split('/'));

  function follow(node: unknown, [key = '', ...rest]: readonly string[]): void {
    if (Array.isArray(node)) for (const each of node) follow(each, [key, ...rest]);
    else if (isMap(node) && Object.hasOwn(node, key)) {
      if (rest.length > 0) follow(node[key], rest);
      else storeValue(convertTo(node[key], rule.valueType), node as Properties, properties, rule);
    }
  }
}

function storeValue(value: unknown, foundIn: Properties, properties: Properties, rule: RemappingRule): void {
  const { idListField, aggregatedIdField, rootLevelAttribute, remappedName, aggregatedSeparator } = rule;
  if (idListField !== undefined) {
    const ids = properties[idListField];
    defineProperty(properties, idListField, [...(Array.isArray(ids) ? ids : []), value]);
  } else if (aggregatedIdField !== undefined) {
    const parts = text.read(properties[aggregatedIdField] ?? '').split(aggregatedSeparator);
    const kept = parts.filter((part) => part.trim() !== '');
    defineProperty(properties, aggregatedIdField, [...kept, toText(value ?? null)].join(aggregatedSeparator));
  } else if (rootLevelAttribute !== undefined) {
    const items = listOf(map).read(properties[rootLevelAttribute] ?? []);
    const place = items.findIndex((item) => !Object.hasOwn(item, remappedName));
    const isOpen = place >= 0 && Object.keys(items[place] ?? {}).length > 0;
    const filled = { ...(isOpen && items[place]), [remappedName]: value };
    defineProperty(properties, rootLevelAttribute, isOpen ? items.with(place, filled) : [...items, filled]);
  } else {
    defineProperty(foundIn, remappedName, value);
  }
}

/** A name from outside must not reach what all objects share. */
function defineProperty(target: Properties, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, enumerable: true, configurable: true, writable: true });
}

function convertTo(value: unknown, type: string | undefined): unknown {
  if (value === undefined || value === null) return value;
  const words = toText(value);
  if (type === 'string') return words;
  if (type === 'bool') return words === 'true' || (words === 'false' ? false : undefined);
  if (type !== 'int' && type !== 'double') return value;
  const number = Number(words);
  if (words.trim() === '' || !Number.isFinite(number) || (type === 'int' && !Number.isInteger(number))) {
    // The value may tell of the shopper.
    throw new TypeError(`The value of a property does not have the type "${type}".`);
  }
  return number;
}

function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
