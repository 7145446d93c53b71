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
   * The name of the event property that receives all values as a list. Set at most one of `idListField`,
   * `aggregatedIdField` and `rootLevelAttribute`. If none is set, each value is copied to a new property beside the
   * original one.
   */
  idListField: text(),
  /**
   * The name of an event property that receives all values as one text, such as "A,B". `aggregatedSeparator` stands
   * between the values.
   */
  aggregatedIdField: text(),
  /**
   * The name of an event property that collects all values of this rule in a list of objects. `remappedName` is the key
   * in each object: if it is "id", the list is [{ "id": "A" }, { "id": "B" }].
   */
  rootLevelAttribute: text(),
  aggregatedSeparator: text(','),
});
export type RemappingRule = RecordOf<typeof RemappingRule>;

type Properties = Record<string, unknown>;

/**
 * Finds the values at `rule.propertyName` in an event, converts them to the type that the rule names, and stores the
 * copies where the rule says.
 */
export function addConvertedValuesToTargetProperty(event: Properties, rule: RemappingRule): void {
  const path = rule.propertyName.split('/');
  const lastKey = path.at(-1) ?? '';
  for (const parent of findParents(event, path)) {
    storeCopy(convertTo(parent[lastKey], rule.valueType), parent, event, rule);
  }
}

/**
 * Returns the objects that contain the last key of the path. If the path leads through a list, there can be several.
 */
function findParents(node: unknown, path: readonly string[]): readonly Properties[] {
  if (Array.isArray(node)) return node.flatMap((element) => findParents(element, path));
  const [key = '', ...rest] = path;
  if (!isMap(node) || !Object.hasOwn(node, key)) return [];
  return rest.length > 0 ? findParents(node[key], rest) : [node as Properties];
}

/**
 * Adds a copied value to the event. The rule names the property that receives the copy: a list, a text or a list of
 * objects. If the rule names none, the copy is stored in `parent`, beside the original value.
 */
function storeCopy(value: unknown, parent: Properties, event: Properties, rule: RemappingRule): void {
  const { idListField: listName, aggregatedIdField: textName, rootLevelAttribute: objectListName } = rule;
  if (listName !== undefined) {
    setProperty(event, listName, addToList(event[listName], value));
  } else if (textName !== undefined) {
    setProperty(event, textName, addToText(event[textName], value, rule.aggregatedSeparator));
  } else if (objectListName !== undefined) {
    const objects = listOf(map).read(event[objectListName] ?? []);
    setProperty(event, objectListName, addToObjects(objects, rule.remappedName, value));
  } else {
    setProperty(parent, rule.remappedName, value);
  }
}

function addToList(list: unknown, value: unknown): readonly unknown[] {
  return [...(Array.isArray(list) ? list : []), value];
}

function addToText(joined: unknown, value: unknown, separator: string): string {
  const texts = text.read(joined ?? '').split(separator);
  return [...texts.filter((each) => each.trim() !== ''), toText(value ?? null)].join(separator);
}

/** Adds a value to the first object that has no property of this name yet, or adds a new object. */
function addToObjects(objects: readonly JsonMap[], name: string, value: unknown): readonly JsonMap[] {
  const index = objects.findIndex((object) => !Object.hasOwn(object, name));
  const object = objects[index];
  const isIncomplete = object !== undefined && Object.keys(object).length > 0;
  return isIncomplete ? objects.with(index, { ...object, [name]: value }) : [...objects, { [name]: value }];
}

/** Sets a property. With a plain assignment, a name such as "__proto__" would change the prototype of the object. */
function setProperty(target: Properties, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, enumerable: true, configurable: true, writable: true });
}

/** Converts a value to the type that a rule names. Without a type, or with an unknown one, the value stays as it is. */
function convertTo(value: unknown, type: string | undefined): unknown {
  if (value === undefined || value === null) return value;
  const valueText = toText(value);
  switch (type) {
    case 'string':
      return valueText;
    case 'bool':
      return toBoolean(valueText);
    case 'int':
    case 'double':
      return toNumber(valueText, type);
    default:
      return value;
  }
}

/** Returns undefined for a text other than "true" and "false". */
function toBoolean(valueText: string): boolean | undefined {
  if (valueText === 'true') return true;
  return valueText === 'false' ? false : undefined;
}

/** Throws an error if the text is not a number, so that no event is sent with a wrong amount. */
function toNumber(valueText: string, type: 'int' | 'double'): number {
  const number = Number(valueText);
  const isValid = valueText.trim() !== '' && Number.isFinite(number) && (type === 'double' || Number.isInteger(number));
  // The message doesn't quote the value, which can contain data about the shopper.
  if (!isValid) throw new TypeError(`The value of a property does not have the type "${type}".`);
  return number;
}

function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
