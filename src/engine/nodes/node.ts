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
  /** The start value. It also determines the type: a number can later only be set to another number. */
  value: required(anyValue()),
});

/** The state that a node reads and changes, with its start values. */
export const NodeContext = record('NodeContext', {
  /**
   * The id of the state. All nodes of a page with the same id share one state, and so do all nodes whose id is null.
   */
  id: requiredOrNull(text()),
  /**
   * The start values of the entries. A reloaded page doesn't overwrite a value that the shopper has changed and the
   * backend hasn't received yet.
   */
  contextData: listOf(ContextDataEntry)([]),
  /**
   * Whether all pages share the state, and keep the state as long as the app runs. Otherwise, the state ends with the
   * last node that uses this state.
   */
  keepState: boolean(false),
});
export type NodeContext = RecordOf<typeof NodeContext>;

/**
 * Computes the result for each object only once. When part of a page is replaced, the app reads all nodes of the page
 * again, although most of their documents are unchanged. An unchanged document must give the same node object, or its
 * node would be drawn again.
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
 * Returns the state that a part of a page declares in its `context`. Errors in the `context` aren't reported here, but
 * when the part is drawn.
 */
export function readDeclaredContext(part: unknown): NodeContext | undefined {
  const declared = isMap(part) && isMap(part.context) ? part.context : undefined;
  return declared && readContext(declared).context;
}

/** Conditions that are checked whenever the node's state changes. */
export const StateObserver = record('StateObserver', {
  /**
   * The name of an entry. The observer runs only if the state has this entry, but then it runs whenever any entry of
   * the state changes.
   */
  pathToListen: required(text()),
  /** The conditions to check, each with the actions to run. */
  logicReactions: listOf(LogicReaction)([]),
});
export type StateObserver = RecordOf<typeof StateObserver>;

export const TemplateIdentity = record('TemplateIdentity', { name: required(text()), version: required(text()) });
export type TemplateIdentity = RecordOf<typeof TemplateIdentity>;

/** Names the stored template to draw in place of the node. The template is drawn once for each set of parameters. */
const TemplateDefinition = record('TemplateDefinition', {
  /** The name and the version of the template, as in the `payloadTemplates` of the configuration. */
  identity: required(nested(TemplateIdentity)()),
  /**
   * The values of the template's variables, as one object for each copy. {"templateVariableName": "price"} in the
   * template is replaced by the value that the object has under the key "price".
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
  /** Identifies this node for "scrollTo" actions, which pass this key as `widgetKey`. */
  scrollKey: key(),
  /** The properties of the component. */
  parameters: map({}),
  /** The state that the component reads and changes. In a document, write `context` inside `parameters`. */
  context: context(),
  /** The name that `partialUpdates` use to replace this node. In a document, write `nodeId` inside `parameters`. */
  nodeId: text(),
  /**
   * Conditions that are checked whenever the node's state changes. In a document, write `stateObservers` inside
   * `parameters`.
   */
  stateObservers: listOf(StateObserver)([]),
  /** Draws a stored template in place of this node. Templates are part of the configuration. */
  template: nested(TemplateDefinition)(),
  /**
   * Whether templates can also be used in those parts of `parameters` where the component doesn't expect nodes, such as
   * a list of options.
   */
  enableTemplates: boolean(false),
};

/**
 * A node of a page document. The `parameters` contain the properties of the component. They are only read when the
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

/** The codec of a child. In a document, the child is a node or the JSON string of a node. */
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
