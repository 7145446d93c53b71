import {
  anyValue,
  boolean,
  isMap,
  type JsonMap,
  listOf,
  listWithGapsOf,
  map,
  mapOf,
  missingValue,
  type Report,
  readNestedAndReportOrThrow,
  required,
  requiredOrNull,
  text,
  withFieldFactory,
} from '../../records/codecs';
import { wrongTypeError } from '../../records/errors';
import { nested, type RecordOf, record } from '../../records/record';
import { LogicReaction } from '../actions/records';
import { readMapOrJsonOrThrow } from './convert';
import { bindable, getStartValue } from './reactiveValue';

/** The key of a node: a text that can be bound to the page's state. */
export const key = bindable(text);

const ContextDataEntry = record('ContextDataEntry', {
  /** The name of the entry. */
  path: required(text()),
  /** The start value. Later, the entry can only be set to values of the same type, for example only to numbers. */
  value: required(anyValue()),
});

/** The state that a node reads and changes, with its start values. */
export const NodeContext = record('NodeContext', {
  /**
   * The id of the state. All nodes of a page with the same id share one state, and so do all nodes whose id is null.
   */
  id: requiredOrNull(text()),
  /**
   * The start values of the state's entries. When the page is reloaded, they don't overwrite values that the shopper
   * has changed but that haven't reached the backend yet.
   */
  contextData: listOf(ContextDataEntry)([]),
  /**
   * Whether all pages share the state. A shared state is kept as long as the app runs. Any other state ends when the
   * last node that uses it is removed.
   */
  keepState: boolean(false),
});
export type NodeContext = RecordOf<typeof NodeContext>;

/**
 * Returns a function that computes the result for each object only once. Example: after a partial update, the app reads
 * all nodes of the page again. Unchanged documents then give the same node objects as before, so these nodes aren't
 * drawn again.
 */
export function memoizeByObject<D extends object, T>(compute: (document: D) => T): (document: D) => T {
  const results = new WeakMap<D, T>();
  return (document) => {
    const knownResult = results.get(document);
    if (knownResult !== undefined) return knownResult;
    const result = compute(document);
    results.set(document, result);
    return result;
  };
}

const readContext = memoizeByObject((document: JsonMap) => {
  const faults: unknown[] = [];
  return { context: NodeContext.read(document, (fault) => faults.push(fault)), faults };
});

const context = withFieldFactory<NodeContext>({
  ...NodeContext,
  read: (value, report) => {
    const { context, faults } = readContext(map.read(value));
    for (const fault of faults) report?.(fault);
    return context;
  },
});

/**
 * Returns the `context` with which this part of the page declares a state, if there is one. Errors in the `context` are
 * reported later, when the part is drawn.
 */
export function readDeclaredContext(part: unknown): NodeContext | undefined {
  const declared = isMap(part) && isMap(part.context) ? part.context : undefined;
  return declared && readContext(declared).context;
}

/** Conditions that are checked whenever the node's state changes. */
export const StateObserver = record('StateObserver', {
  /**
   * The name of an entry. If the state doesn't have this entry, the observer doesn't run. Otherwise, the observer runs
   * after each change of the state, even if another entry has changed.
   */
  pathToListen: required(text()),
  /** The conditions to check, each with the actions to run. */
  logicReactions: listOf(LogicReaction)([]),
});
export type StateObserver = RecordOf<typeof StateObserver>;

export const TemplateIdentity = record('TemplateIdentity', { name: required(text()), version: required(text()) });
export type TemplateIdentity = RecordOf<typeof TemplateIdentity>;

/** The stored template to draw in place of the node. The template is drawn once for each object in `parameters`. */
const TemplateDefinition = record('TemplateDefinition', {
  /** The name and the version of the template, as in the `payloadTemplates` of the configuration. */
  identity: required(nested(TemplateIdentity)()),
  /**
   * One object for each copy of the template, with the values of the template's variables. Example: if the object is
   * {"price": "$5"}, this copy has "$5" wherever the template has {"templateVariableName": "price"}.
   */
  parameters: required(listWithGapsOf(map)()),
  /**
   * One object for each copy of the template, in the same order as `parameters`. For each `templateConditionName` in
   * the template, the object gives the name of the variant to draw.
   */
  conditions: listWithGapsOf(mapOf(text))(),
});

/** The fields that all components have. */
export const header = {
  /** The name of the component to draw. */
  type: text(),
  /**
   * A name for the node. Tests find the node by this name, and the app uses the name to recognise the node when the
   * page is reloaded.
   */
  key: key(),
  /** The name by which "scrollTo" actions find this node. The actions give this name as `widgetKey`. */
  scrollKey: key(),
  /** The properties of the component. */
  parameters: map({}),
  /**
   * The state that the component reads and changes. In the JSON document, `context` is a key of `parameters`, not of
   * the node itself.
   */
  context: context(),
  /**
   * The id by which `partialUpdates` find the node to replace. In the JSON document, `nodeId` is a key of `parameters`,
   * not of the node itself.
   */
  nodeId: text(),
  /**
   * Conditions that are checked whenever the node's state changes. In the JSON document, `stateObservers` is a key of
   * `parameters`, not of the node itself.
   */
  stateObservers: listOf(StateObserver)([]),
  /** The template to draw in place of this node. Templates are stored in the configuration. */
  template: nested(TemplateDefinition)(),
  /**
   * Whether templates can be used everywhere in `parameters`, for example in a list of options. By default, templates
   * can only be used where the component expects nodes.
   */
  enableTemplates: boolean(false),
};

/**
 * A node of a page document. Its `parameters` contain the properties of the component, and are only read when the
 * component is drawn.
 */
export const NodeDefinition = record('NodeDefinition', { ...header }, { dropEmptyLists: true });
export type NodeDefinition = RecordOf<typeof NodeDefinition>;

const readErrors = Symbol('read errors');

const readNode = memoizeByObject((document: JsonMap) => {
  let faults: readonly unknown[] = [];
  const read = NodeDefinition.read(document, (fault) => {
    faults = [...faults, fault];
  });
  return faults.length > 0 ? ({ ...read, [readErrors]: faults } as NodeDefinition) : read;
});

/**
 * Returns the errors in the node itself, outside its `parameters`. These errors are stored in the node, and reported
 * when the node is drawn.
 */
export function getReadErrors(node: NodeDefinition): readonly unknown[] {
  return Reflect.get(node, readErrors) ?? [];
}

/**
 * The codec of a child node. In a document, the child is either an object or a string that contains the object as JSON.
 */
export const node = withFieldFactory<NodeDefinition>({ ...NodeDefinition, read: readSingleNode });

/**
 * Reads a node, or the first node of an array. Entries of the page's state may hold an array even for a single node.
 */
function readSingleNode(value: unknown): NodeDefinition {
  if (!Array.isArray(value)) return readNode(readMapOrJsonOrThrow(value));
  return value.length > 0 ? readSingleNode(value[0]) : missingValue;
}

/** The codec of a list of children. */
export const nodes = withFieldFactory<readonly NodeDefinition[]>({ ...listOf(node), read: readFlattenedNodes });

/**
 * Reads a list of nodes, which may contain lists of nodes. An item that isn't a valid node becomes an invisible
 * placeholder, so that the other nodes keep their indexes.
 */
function readFlattenedNodes(value: unknown, report?: Report): readonly NodeDefinition[] {
  if (!Array.isArray(value)) throw wrongTypeError('an array', value);
  const items: readonly unknown[] = value.flat(Number.POSITIVE_INFINITY);
  return items.map(
    (item, index) => readNestedAndReportOrThrow(node, item, index, report) ?? createInvalidNodePlaceholder(),
  );
}

/** The codec of a text. A document may also give a node to draw in place of the text. */
export const textOrNode = withFieldFactory<string | NodeDefinition>({
  read: (value) => (isNode(value) || (isMap(value) && value.template) ? node.read(value) : text.read(value)),
  write: (value) => (typeof value === 'string' ? value : node.write(value)),
  format: (value) => (typeof value === 'string' ? value : node.format(value)),
});

const isPlaceholder = Symbol('placeholder');

function createInvalidNodePlaceholder(): NodeDefinition {
  return { ...NodeDefinition.defaults, [isPlaceholder]: true } as NodeDefinition;
}

/** Whether the node is a placeholder for an item of the document that isn't a valid node. */
export function isInvalidNodePlaceholder(node: NodeDefinition): boolean {
  return isPlaceholder in node;
}

/**
 * Returns the key by which the app and tests find a component. If the document gives both a `scrollKey` and a `key`,
 * returns the `scrollKey`.
 */
export function getNodeKey({ scrollKey, key }: Partial<Pick<NodeDefinition, 'key' | 'scrollKey'>>): string | undefined {
  return getStartValue(scrollKey ?? key);
}

/**
 * Returns a name that distinguishes a component from the others on its page: the key or, without a key, the `formId`.
 * The options of one choice share their `formId`, so the name also contains the value of the option.
 */
export function findStableId(node: Pick<NodeDefinition, 'key' | 'scrollKey' | 'parameters'>): string | undefined {
  const { formId, value } = node.parameters;
  const optionValue = typeof value === 'string' || typeof value === 'number' ? value : '';
  return getNodeKey(node) ?? (formId ? JSON.stringify([formId, optionValue]) : undefined);
}

export function isNode(value: unknown): value is JsonMap & { readonly type: string } {
  return isMap(value) && typeof value.type === 'string';
}
