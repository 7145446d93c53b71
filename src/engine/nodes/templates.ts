import { isMap, type JsonMap, map, required } from '../../records/codecs';
import { nested, type RecordOf, record, recordTypeOf } from '../../records/record';
import { deepEqual, hashValue, toPlainText } from '../../records/values';
import { type Listener, Listeners } from '../state/listeners';
import { type NodeDefinition, node, TemplateIdentity } from './node';

/** A node that the configuration stores once under a name, so that pages can refer to it. */
export const StoredTemplate = record('StoredTemplate', {
  identity: required(nested(TemplateIdentity)()),
  value: required(map()),
});
export type StoredTemplate = RecordOf<typeof StoredTemplate>;

const listenersByTemplates = new WeakMap<readonly StoredTemplate[], Listeners>();

/** Stores templates. A template replaces the one with the same name and version. */
export function addOrReplaceTemplates(stored: StoredTemplate[], added: readonly StoredTemplate[]): void {
  for (const template of added) {
    const place = stored.findIndex(({ identity }) => deepEqual(identity, template.identity));
    stored.splice(place < 0 ? stored.length : place, 1, template);
  }
  listenersByTemplates.get(stored)?.notify();
}

/**
 * Calls `onStored` when the template that a node refers to has been stored. Returns a function that removes the
 * listener.
 */
export function onTemplateStored(
  stored: readonly StoredTemplate[],
  node: NodeDefinition,
  onStored: Listener,
): () => void {
  const listeners = listenersByTemplates.get(stored) ?? new Listeners();
  listenersByTemplates.set(stored, listeners);
  return listeners.add(() => {
    if (findTemplate(stored, node)) onStored();
  });
}

/** Finds the stored template that a node refers to. */
export function findTemplate(stored: readonly StoredTemplate[], { template }: NodeDefinition) {
  return stored.find(({ identity }) => deepEqual(identity, template?.identity));
}

/** One copy of a template, with the values of its variables. */
interface TemplateUse {
  readonly identity: TemplateIdentity;
  readonly variables: JsonMap;
  readonly conditions: Readonly<Record<string, string>>;
  /** A hash of identity, variables and conditions, for a quick comparison. */
  readonly mark: number;
  /** The copy of another template in which this template is used. */
  readonly within: TemplateUse | undefined;
  /** Counts the objects that were created for the outermost template and all templates in it. */
  readonly family: { size: number };
}

/**
 * Limits that detect templates that contain themselves: the number of templates inside each other, and the number of
 * objects in the outermost one.
 */
const maxNestingLevel = 250;
const maxMapsPerTemplate = 100_000;

const expansions = new WeakMap<NodeDefinition, readonly JsonMap[]>();
const usesAround = new WeakMap<JsonMap, TemplateUse>();

/**
 * Creates the documents that a node with a template stands for, one for each set of parameters. The same node always
 * returns the same documents, so that their components keep their state.
 */
export function expandTemplate(stored: readonly StoredTemplate[], node: NodeDefinition): readonly JsonMap[] {
  const { template } = node;
  const known = expansions.get(node);
  if (known || !template) return known ?? [];
  const { identity, parameters, conditions } = template;
  const found = findTemplate(stored, node);
  if (!found)
    throw new Error(
      `There is no template "${identity.name}" with the version "${identity.version}". Add it to the "payloadTemplates" of the configuration.`,
    );
  const made = parameters.flatMap((variables, index): readonly JsonMap[] => {
    if (!variables) return [];
    const within = usesAround.get(variables);
    const filling = { identity, variables, conditions: conditions?.[index] ?? {} };
    const use = { ...filling, mark: hashValue(filling), within, family: within?.family ?? { size: 0 } };
    throwIfEndless(use);
    return [addPositionToKeys(fillMap(found.value, use), node, index)];
  });
  expansions.set(node, made);
  return made;
}

/**
 * Like `expandTemplate`, but accepts a document, too, and returns no copies if the template is missing. The missing
 * template is reported when the node is drawn.
 */
export function expandTemplateOrEmpty(
  stored: readonly StoredTemplate[],
  templateNode: JsonMap | NodeDefinition,
): readonly JsonMap[] {
  try {
    return expandTemplate(stored, definitionOf(templateNode));
  } catch {
    return [];
  }
}

/**
 * Applies a change to each copy of a node's template, and returns a new node that stands for the changed copies. So one
 * copy can be updated while the others keep their state. Returns the same node if nothing has changed.
 */
export function changeTemplateCopies<N extends JsonMap | NodeDefinition>(
  stored: readonly StoredTemplate[],
  templateNode: N,
  change: (copy: JsonMap) => JsonMap,
): N {
  const copies = expandTemplateOrEmpty(stored, templateNode);
  const changed = copies.map(change);
  if (changed.every((copy, index) => copy === copies[index])) return templateNode;
  const made = { ...templateNode };
  expansions.set(definitionOf(made), changed);
  return made;
}

/** Whether the text is a value anywhere in the document or in the templates that the document uses. */
export function containsText(stored: readonly StoredTemplate[], document: unknown, text: string): boolean {
  const isPart = typeof document === 'object' && document !== null;
  // Arrays and objects are only converted to text if the text that is searched for looks like one.
  if ((!isPart || /^[[{]/.test(text)) && toPlainText(document) === text) return true;
  if (!isPart) return false;
  const copies = isMap(document) && isMap(document.template) ? expandTemplateOrEmpty(stored, document) : [];
  return [...Object.values(document), ...copies].some((part) => containsText(stored, part, text));
}

function definitionOf(use: JsonMap | NodeDefinition): NodeDefinition {
  return recordTypeOf(use) ? (use as NodeDefinition) : node.read(use);
}

/** Replaces all templates inside the parameters of a node with "enableTemplates". */
export function expandInnerTemplates(stored: readonly StoredTemplate[], parameters: JsonMap): JsonMap {
  const own = expandItem(stored, parameters);
  if (own) return own[0] ?? {};
  const expanded = mapValues(parameters, (value) => {
    if (isMap(value)) return expandInnerTemplates(stored, value);
    return Array.isArray(value) && value.some(isTemplate)
      ? value.flatMap((item) => expandItem(stored, item) ?? [item])
      : value;
  });
  // Parameters without a template stay the same object, so that their components keep their state.
  return Object.keys(parameters).every((key) => expanded[key] === parameters[key]) ? parameters : expanded;
}

/**
 * Returns the copies of an item that is a template. Undefined if the item is no template, or if the template can't be
 * used, which is reported when the item is drawn.
 */
function expandItem(stored: readonly StoredTemplate[], item: unknown): readonly JsonMap[] | undefined {
  if (!isTemplate(item)) return undefined;
  try {
    const use = node.read(item);
    return use.template && expandTemplate(stored, use);
  } catch {
    return undefined;
  }
}

function isTemplate(value: unknown): value is JsonMap {
  return isMap(value) && isMap(value.template);
}

function throwIfEndless(use: TemplateUse): void {
  let level = 0;
  let isEndless = use.family.size > maxMapsPerTemplate;
  for (let outer = use.within; outer && !isEndless; outer = outer.within) {
    isEndless = ++level > maxNestingLevel || isSameUse(outer, use);
  }
  if (isEndless) throw new Error(`The template "${use.identity.name}" contains itself.`);
}

function isSameUse(outer: TemplateUse, use: TemplateUse): boolean {
  const filling = ({ identity, variables, conditions }: TemplateUse) => [identity, variables, conditions];
  return outer.mark === use.mark && deepEqual(filling(outer), filling(use));
}

/** Adds the copy's index to its keys, as in "row_0". Otherwise all copies would have the same key. */
function addPositionToKeys(document: JsonMap, use: NodeDefinition, index: number): JsonMap {
  const { key, scrollKey } = (document.key ?? document.scrollKey) ? document : use;
  const placed = (name: unknown) => {
    if (isMap(name)) return { ...name, value: `${name.value}_${index}` };
    return (name ?? undefined) === undefined ? undefined : `${name}_${index}`;
  };
  return { ...document, key: placed(key), scrollKey: placed(scrollKey) };
}

function fillMap(map: JsonMap, use: TemplateUse): JsonMap {
  use.family.size++;
  const chosen = chooseVariant(map, use);
  const variants = chosen === map ? map : isMap(chosen) ? chosen : {};
  const filled = mapValues(variants, (value) => fillValue(value, use));
  const { template } = filled;
  if (isMap(template) && Array.isArray(template.parameters)) {
    for (const variables of template.parameters) if (isMap(variables)) usesAround.set(variables, use);
  }
  return filled;
}

function fillValue(value: unknown, use: TemplateUse): unknown {
  const chosen = isMap(value) ? chooseVariant(value, use) : value;
  const filled = isMap(chosen) ? fillVariable(chosen, use) : chosen;
  if (isMap(filled)) return fillMap(filled, use);
  return Array.isArray(filled) ? filled.map((item) => (isMap(item) ? fillMap(item, use) : item)) : filled;
}

/**
 * Replaces an object with "templateVariableName" by the value of that variable. If the object is bound to the state, it
 * stays bound and starts with that value.
 */
function fillVariable(map: JsonMap, { variables }: TemplateUse): unknown {
  const { templateVariableName: name, ...rest } = map;
  if (typeof name !== 'string') return map;
  const value = (Object.hasOwn(variables, name) ? variables[name] : undefined) ?? rest.value;
  return Object.hasOwn(rest, 'reactivePath') ? { ...rest, value } : value;
}

/** Replaces an object with "templateConditionName" by the variant that the conditions choose. */
function chooseVariant(map: JsonMap, { conditions }: TemplateUse): unknown {
  const name = map.templateConditionName;
  if (typeof name !== 'string' || !Object.hasOwn(conditions, name)) return map;
  const choices = map.value;
  const choice = conditions[name] ?? '';
  return isMap(choices) && Object.hasOwn(choices, choice) ? choices[choice] : undefined;
}

function mapValues(map: JsonMap, change: (value: unknown) => unknown): JsonMap {
  return Object.fromEntries(Object.entries(map).map(([key, value]) => [key, change(value)]));
}
