import { isMap, type JsonMap, listOf, map, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';

/** A rule that copies a value from the properties of an event to the place where the attribution service expects it. */
export const RemappingRule = record('RemappingRule', {
  /**
   * The path to the value, such as "products/sku". If the path leads through a list, the rule applies to each element
   * of the list.
   */
  propertyName: text(''),
  remappedName: text(''),
  valueType: text(),
  /**
   * The name of the property into which all values are collected as a list. Set only one of `idListField`,
   * `aggregatedIdField` and `rootLevelAttribute`. If none of them is set, each value stays in the object in which it
   * was found.
   */
  idListField: text(),
  /** The name of the property into which all values are joined as one text, separated by `aggregatedSeparator`. */
  aggregatedIdField: text(),
  /**
   * The name of the property into which all values are collected as a list of objects. In these objects, the values
   * have the name `remappedName`.
   */
  rootLevelAttribute: text(),
  aggregatedSeparator: text(','),
});
export type RemappingRule = RecordOf<typeof RemappingRule>;

type Properties = Record<string, unknown>;

/** Applies a rule to the properties of an event, and changes them in place. */
export function copyPropertiesToNewNames(properties: Properties, rule: RemappingRule): void {
  followPath(properties, rule.propertyName.split('/'));

  function followPath(node: unknown, [key = '', ...rest]: readonly string[]): void {
    if (Array.isArray(node)) {
      for (const element of node) followPath(element, [key, ...rest]);
    } else if (isMap(node) && Object.hasOwn(node, key)) {
      if (rest.length > 0) followPath(node[key], rest);
      else storeValue(convertTo(node[key], rule.valueType), node as Properties, properties, rule);
    }
  }
}

function storeValue(value: unknown, foundIn: Properties, properties: Properties, rule: RemappingRule): void {
  const { idListField, aggregatedIdField, rootLevelAttribute, remappedName, aggregatedSeparator } = rule;
  if (idListField !== undefined) {
    const ids = properties[idListField];
    setProperty(properties, idListField, [...(Array.isArray(ids) ? ids : []), value]);
  } else if (aggregatedIdField !== undefined) {
    const ids = text.read(properties[aggregatedIdField] ?? '').split(aggregatedSeparator);
    const nonEmptyIds = ids.filter((id) => id.trim() !== '');
    setProperty(properties, aggregatedIdField, [...nonEmptyIds, toText(value ?? null)].join(aggregatedSeparator));
  } else if (rootLevelAttribute !== undefined) {
    const items = listOf(map).read(properties[rootLevelAttribute] ?? []);
    setProperty(properties, rootLevelAttribute, addToItems(items, remappedName, value));
  } else {
    setProperty(foundIn, remappedName, value);
  }
}

/** Adds a value to the first item that has no property of this name yet, or adds a new item. */
function addToItems(items: readonly JsonMap[], name: string, value: unknown): readonly JsonMap[] {
  const index = items.findIndex((item) => !Object.hasOwn(item, name));
  const item = items[index];
  const isIncomplete = item !== undefined && Object.keys(item).length > 0;
  return isIncomplete ? items.with(index, { ...item, [name]: value }) : [...items, { [name]: value }];
}

/** Sets a property. With a plain assignment, a name such as "__proto__" would change the prototype of the object. */
function setProperty(target: Properties, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, enumerable: true, configurable: true, writable: true });
}

function convertTo(value: unknown, type: string | undefined): unknown {
  if (value === undefined || value === null) return value;
  const valueText = toText(value);
  if (type === 'string') return valueText;
  if (type === 'bool') return ['true', 'false'].includes(valueText) ? valueText === 'true' : undefined;
  if (type !== 'int' && type !== 'double') return value;
  const number = Number(valueText);
  const isValid = valueText.trim() !== '' && Number.isFinite(number) && (type === 'double' || Number.isInteger(number));
  // The message doesn't quote the value, which can contain data about the shopper.
  if (!isValid) throw new TypeError(`The value of a property does not have the type "${type}".`);
  return number;
}

function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
