import { isMap, type JsonMap, map, required } from '../../records/codecs';
import { nested, type RecordOf, record, recordTypeOf } from '../../records/record';
import { deepEqual, formatWithoutQuotes, hashValue } from '../../records/values';
import { type Listener, Listeners } from '../state/listeners';
import { type NodeDefinition, node, TemplateIdentity } from './node';

/**
 * A node that is stored in the configuration of the app. Pages refer to the node by its name, instead of containing the
 * whole node.
 */
export const StoredTemplate = record('StoredTemplate', {
  identity: required(nested(TemplateIdentity)()),
  value: required(map()),
});
export type StoredTemplate = RecordOf<typeof StoredTemplate>;

const listenersByTemplates = new WeakMap<readonly StoredTemplate[], Listeners>();

/** Stores templates. A new template replaces the stored template with the same name and version. */
export function addOrReplaceTemplatesAndNotify(
  storedTemplates: StoredTemplate[],
  added: readonly StoredTemplate[],
): void {
  for (const template of added) {
    const index = storedTemplates.findIndex(({ identity }) => deepEqual(identity, template.identity));
    if (index < 0) storedTemplates.push(template);
    else storedTemplates[index] = template;
  }
  listenersByTemplates.get(storedTemplates)?.notify();
}

/**
 * Calls `onStored` when the template that a node refers to has been stored. Returns a function that removes the
 * listener.
 */
export function subscribeToTemplate(
  storedTemplates: readonly StoredTemplate[],
  node: NodeDefinition,
  onStored: Listener,
): () => void {
  const listeners = listenersByTemplates.get(storedTemplates) ?? new Listeners();
  listenersByTemplates.set(storedTemplates, listeners);
  return listeners.add(() => {
    if (findTemplate(storedTemplates, node)) onStored();
  });
}

/** Finds the stored template that a node refers to. */
function findTemplate(storedTemplates: readonly StoredTemplate[], { template }: NodeDefinition) {
  return storedTemplates.find(({ identity }) => deepEqual(identity, template?.identity));
}

/** One copy of a template, with the values of its variables. */
interface TemplateUse {
  readonly identity: TemplateIdentity;
  readonly variables: JsonMap;
  readonly conditions: Readonly<Record<string, string>>;
  /** A hash of identity, variables and conditions, for a quick comparison. */
  readonly hash: number;
  /** The `TemplateUse` of the template that contains this one. Undefined if no other template contains this one. */
  readonly outerUse: TemplateUse | undefined;
  /**
   * Counts the objects that were created for the outermost template. All templates nested in the outermost template
   * share this counter.
   */
  readonly createdObjects: { count: number };
}

/**
 * The maximum number of templates that can be nested in each other. If the nesting is deeper, we assume that a template
 * contains itself, and report it as recursive.
 */
const maxNestingLevel = 250;
/**
 * The maximum number of objects that the outermost template may create. If a template creates more, we assume that it
 * contains itself, and report it as recursive.
 */
const maxObjectsPerTemplate = 100_000;

/** Maps each node with a template to the copies of the template that were created for the node. */
const copiesByNode = new WeakMap<NodeDefinition, readonly JsonMap[]>();
/**
 * For a nested template, holds the `TemplateUse` of the template around it. The key is the object with the nested
 * template's variables.
 */
const outerUses = new WeakMap<JsonMap, TemplateUse>();

/** Thrown when a node refers to a template that the configuration hasn't provided yet. */
export class MissingTemplateError extends Error {
  constructor({ name, version }: TemplateIdentity) {
    super(
      `There is no template "${name}" with the version "${version}". Add it to the "payloadTemplates" of the configuration.`,
    );
  }
}

/**
 * Returns copies of the node's template, one for each set of parameters. For the same node, always returns the same
 * copies, so that their components keep their state.
 */
export function fillTemplateOrThrow(
  storedTemplates: readonly StoredTemplate[],
  node: NodeDefinition,
): readonly JsonMap[] {
  const knownCopies = copiesByNode.get(node);
  if (knownCopies) return knownCopies;
  const copies = createTemplateCopies(storedTemplates, node);
  copiesByNode.set(node, copies);
  return copies;
}

function createTemplateCopies(storedTemplates: readonly StoredTemplate[], node: NodeDefinition): readonly JsonMap[] {
  if (!node.template) return [];
  const { identity, parameters, conditions } = node.template;
  const storedTemplate = findTemplate(storedTemplates, node);
  if (!storedTemplate) throw new MissingTemplateError(identity);
  return parameters.flatMap((variables, index) => {
    // If the parameters of a copy are invalid, skip this copy. The other copies keep their index, because the index is
    // part of their keys.
    if (!variables) return [];
    const use = createTemplateUse(identity, variables, conditions?.[index] ?? {});
    if (containsItself(use)) throw new Error(`The template "${identity.name}" contains itself.`);
    return [addIndexToKeys(fillMap(storedTemplate.value, use), node, index)];
  });
}

function createTemplateUse(
  identity: TemplateIdentity,
  variables: JsonMap,
  conditions: TemplateUse['conditions'],
): TemplateUse {
  const content = { identity, variables, conditions };
  const outerUse = outerUses.get(variables);
  return { ...content, hash: hashValue(content), outerUse, createdObjects: outerUse?.createdObjects ?? { count: 0 } };
}

/**
 * If `part` uses a template, returns the filled copies of this template. Returns an empty list if `part` uses no
 * template, or if the template is missing. A missing template is reported later, when the node is drawn.
 */
export function getFilledTemplateCopiesOrNone(
  storedTemplates: readonly StoredTemplate[],
  part: object,
): readonly JsonMap[] {
  if (!('template' in part && isMap(part.template))) return [];
  try {
    return fillTemplateOrThrow(storedTemplates, toNode(part));
  } catch {
    return [];
  }
}

/**
 * Runs `change` on each copy of the template that `templateNode` draws. Returns a new node that draws the changed
 * copies, or the same node if nothing changed. Components in unchanged copies keep their state.
 */
export function changeFilledTemplateCopies<N extends JsonMap | NodeDefinition>(
  storedTemplates: readonly StoredTemplate[],
  templateNode: N,
  change: (copy: JsonMap) => JsonMap,
): N {
  const copies = getFilledTemplateCopiesOrNone(storedTemplates, templateNode);
  const changedCopies = copies.map(change);
  if (changedCopies.every((copy, index) => copy === copies[index])) return templateNode;
  const changedNode = { ...templateNode };
  copiesByNode.set(toNode(changedNode), changedCopies);
  return changedNode;
}

/** Whether one of the values in the document equals the text. Also searches the templates that the document uses. */
export function containsValue(storedTemplates: readonly StoredTemplate[], document: unknown, text: string): boolean {
  const hasParts = typeof document === 'object' && document !== null;
  // Converting arrays and objects to text is slow, so convert them only if the text that we look for starts with "[" or
  // "{".
  const mayEqualText = !hasParts || /^[[{]/.test(text);
  if (mayEqualText && formatWithoutQuotes(document) === text) return true;
  if (!hasParts) return false;
  const copies = getFilledTemplateCopiesOrNone(storedTemplates, document);
  return [...Object.values(document), ...copies].some((part) => containsValue(storedTemplates, part, text));
}

function toNode(documentOrNode: object): NodeDefinition {
  const isNode = recordTypeOf(documentOrNode) !== undefined;
  return isNode ? (documentOrNode as NodeDefinition) : node.read(documentOrNode);
}

/**
 * Replaces each template in a node's parameters with the copies created from it. Only needed for nodes with
 * `enableTemplates`. Doesn't search inside list items, because each item is a node with its own `enableTemplates`.
 */
export function replaceEachTemplateWithFilledCopies(
  storedTemplates: readonly StoredTemplate[],
  parameters: JsonMap,
): JsonMap {
  const copies = findCopiesOfTemplate(storedTemplates, parameters);
  // If the template takes the place of a single object, such as a `child`, there is room for only one copy. Use the
  // first one.
  if (copies) return copies[0] ?? {};
  const replaced = mapValues(parameters, (value) => {
    if (isMap(value)) return replaceEachTemplateWithFilledCopies(storedTemplates, value);
    const isListWithTemplates = Array.isArray(value) && value.some(isTemplate);
    if (!isListWithTemplates) return value;
    return value.flatMap((item) => findCopiesOfTemplate(storedTemplates, item) ?? [item]);
  });
  // If nothing was replaced, return the same object, so that the components keep their state.
  const areUnchanged = Object.keys(parameters).every((key) => replaced[key] === parameters[key]);
  return areUnchanged ? parameters : replaced;
}

/**
 * Returns the filled copies of a template, or undefined if `value` isn't a valid template. Errors are not reported
 * here, but when the template is drawn.
 */
function findCopiesOfTemplate(
  storedTemplates: readonly StoredTemplate[],
  value: unknown,
): readonly JsonMap[] | undefined {
  if (!isTemplate(value)) return undefined;
  try {
    const templateNode = node.read(value);
    return templateNode.template && fillTemplateOrThrow(storedTemplates, templateNode);
  } catch {
    return undefined;
  }
}

function isTemplate(value: unknown): value is JsonMap & { readonly template: JsonMap } {
  return isMap(value) && isMap(value.template);
}

/**
 * Whether a template contains itself, directly or inside other templates. Such a template would be copied endlessly.
 */
function containsItself(use: TemplateUse): boolean {
  if (use.createdObjects.count > maxObjectsPerTemplate) return true;
  let nestingLevel = 0;
  for (let outer = use.outerUse; outer; outer = outer.outerUse) {
    nestingLevel++;
    if (nestingLevel > maxNestingLevel || isSameUse(outer, use)) return true;
  }
  return false;
}

function isSameUse(outer: TemplateUse, use: TemplateUse): boolean {
  const contentOf = ({ identity, variables, conditions }: TemplateUse) => [identity, variables, conditions];
  return outer.hash === use.hash && deepEqual(contentOf(outer), contentOf(use));
}

/**
 * Adds the index of a copy to its keys: the copies of a template with the key "row" get the keys "row_0", "row_1". If
 * the template has no key, the copies get the key of the node that uses the template.
 */
function addIndexToKeys(copy: JsonMap, templateNode: NodeDefinition, index: number): JsonMap {
  const hasTemplateKey = Boolean(copy.key ?? copy.scrollKey);
  const { key, scrollKey } = hasTemplateKey ? copy : templateNode;
  return { ...copy, key: addIndex(key, index), scrollKey: addIndex(scrollKey, index) };
}

/**
 * Appends the index to a key, as in "row_2". If the key is bound to the page's state, appends the index to the key's
 * start value instead.
 */
function addIndex(key: unknown, index: number): unknown {
  if (key === undefined || key === null) return undefined;
  return isMap(key) ? { ...key, value: `${key.value}_${index}` } : `${key}_${index}`;
}

function fillMap(map: JsonMap, use: TemplateUse): JsonMap {
  use.createdObjects.count++;
  const variant = chooseVariant(map, use);
  const filled = mapValues(isMap(variant) ? variant : {}, (value) => fillValue(value, use));
  if (isTemplate(filled)) rememberOuterUse(filled.template, use);
  return filled;
}

/**
 * Records which outer template an inner template is nested in. `use` describes the outer template. `containsItself`
 * follows these records to find all enclosing templates.
 */
function rememberOuterUse({ parameters }: JsonMap, use: TemplateUse): void {
  if (!Array.isArray(parameters)) return;
  for (const variables of parameters) if (isMap(variables)) outerUses.set(variables, use);
}

function fillValue(value: unknown, use: TemplateUse): unknown {
  const variant = isMap(value) ? chooseVariant(value, use) : value;
  const filled = isMap(variant) ? fillVariable(variant, use) : variant;
  if (isMap(filled)) return fillMap(filled, use);
  if (Array.isArray(filled)) return filled.map((item) => (isMap(item) ? fillMap(item, use) : item));
  return filled;
}

/**
 * If an object has a "templateVariableName", returns the value of this variable instead of the object. An object that
 * is bound to the state stays bound, and the variable becomes its start value.
 */
function fillVariable(map: JsonMap, { variables }: TemplateUse): unknown {
  const { templateVariableName: name, ...rest } = map;
  if (typeof name !== 'string') return map;
  const givenValue = Object.hasOwn(variables, name) ? variables[name] : undefined;
  const value = givenValue ?? rest.value;
  const isBound = Object.hasOwn(rest, 'reactivePath');
  return isBound ? { ...rest, value } : value;
}

/**
 * If an object has a `templateConditionName`, returns the variant that the conditions select for it. Otherwise returns
 * the object.
 */
function chooseVariant(map: JsonMap, { conditions }: TemplateUse): unknown {
  const name = map.templateConditionName;
  if (typeof name !== 'string' || !Object.hasOwn(conditions, name)) return map;
  const variants = map.value;
  const variantName = conditions[name] ?? '';
  return isMap(variants) && Object.hasOwn(variants, variantName) ? variants[variantName] : undefined;
}

function mapValues(map: JsonMap, change: (value: unknown) => unknown): JsonMap {
  return Object.fromEntries(Object.entries(map).map(([key, value]) => [key, change(value)]));
}
