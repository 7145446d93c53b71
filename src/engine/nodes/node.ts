import { wrongKind } from '../../records/errors';
import {
  anything,
  type FieldKind,
  fieldKind,
  isMap,
  type JsonMap,
  listOf,
  map,
  mapOf,
  placesOf,
  present,
  readPart,
  required,
  text,
  truth,
} from '../../records/kinds';
import { nested, type Of, record } from '../../records/record';
import { LogicReaction } from '../actions/records';
import { toMap } from './convert';
import { bindable, writtenIn } from './reactive';

/** A node's key is a text; a page names the node by it, and its parts carry it on. */
export const key = bindable(text);

const ContextDataEntry = record('ContextDataEntry', { path: required(text()), value: required(anything()) });

/** The state that a node reads and writes, with the values that it starts with. */
export const NodeContext = record('NodeContext', {
  /** Contexts without an id share a state, too. */
  id: present(text()),
  /** The values that it starts with. Said once more, they undo nothing that the backend has not been told. */
  contextData: listOf(ContextDataEntry)([]),
  /** The state lives on when its last node has gone. */
  keepState: truth(false),
});
export type NodeContext = Of<typeof NodeContext>;

/**
 * The same document is read once: when another part of the page is replaced, what is around it is read anew, but must
 * neither be drawn nor start anew.
 */
export function once<D extends object, T>(read: (document: D) => T): (document: D) => T {
  const known = new WeakMap<D, T>();
  return (document) => {
    const found = known.get(document);
    if (found !== undefined) return found;
    const made = read(document);
    known.set(document, made);
    return made;
  };
}

const readContext = once((document: JsonMap) => {
  const faults: unknown[] = [];
  return { context: NodeContext.read(document, (fault) => faults.push(fault)), faults };
});

const context = fieldKind<NodeContext>({
  ...NodeContext,
  read(value, report = () => {}) {
    const { context, faults } = readContext(map.read(value));
    for (const fault of faults) report(fault);
    return context;
  },
});

/** The state that a part of a page declares. What is wrong with it is told when it is drawn. */
export function contextIn(part: unknown): NodeContext | undefined {
  const declared = isMap(part) && isMap(part.context) ? part.context : undefined;
  return declared && readContext(declared).context;
}

/** Conditions that are looked at when the node's state changes. */
export const StateObserver = record('StateObserver', {
  pathToListen: required(text()),
  logicReactions: listOf(LogicReaction)([]),
});
export type StateObserver = Of<typeof StateObserver>;

export const TemplateIdentity = record('TemplateIdentity', { name: required(text()), version: required(text()) });
export type TemplateIdentity = Of<typeof TemplateIdentity>;

/** The node stands for a stored one, drawn once for each set of parameters. */
const TemplateDefinition = record('TemplateDefinition', {
  identity: required(nested(TemplateIdentity)()),
  parameters: required(placesOf(map)()),
  /** One for each set of parameters. */
  conditions: placesOf(mapOf(text))(),
});

/** The fields that every component has besides its own. */
export const header = {
  /** The component that it draws. */
  type: text(),
  /** The name by which tests and other parts of the page know it. */
  key: key(),
  /** The name by which the page can scroll to it. */
  scrollKey: key(),
  /** The properties of the component. */
  parameters: map({}),
  /** The state that the component follows and changes. It stands among the parameters. */
  context: context(),
  /** By it another node can take its place. It stands among the parameters. */
  nodeId: text(),
  /** What happens when the state changes. They stand among the parameters. */
  stateObservers: listOf(StateObserver)([]),
  /** The node stands for copies of a stored one, which the configuration brings. */
  template: nested(TemplateDefinition)(),
  /** Among the parameters are nodes that stand for stored ones. */
  enableTemplates: truth(false),
};

/**
 * A node of a page document. Its component's own properties stay unread in `parameters`
 * until the component is drawn.
 */
export const NodeDefinition = record('NodeDefinition', { ...header }, { dropEmptyLists: true });
export type NodeDefinition = Of<typeof NodeDefinition>;

const mistakes = Symbol('mistakes');

const readNode = once((document: JsonMap) => {
  let faults: readonly unknown[] = [];
  const read = NodeDefinition.read(document, (fault) => {
    faults = [...faults, fault];
  });
  return faults.length > 0 ? ({ ...read, [mistakes]: faults } as NodeDefinition) : read;
});

/** What is wrong beside a node's parameters. It is told by the node's own name, when that is drawn. */
export function mistakesIn(node: NodeDefinition): readonly unknown[] {
  return Reflect.get(node, mistakes) ?? [];
}

/** A child: a node, or its JSON text. Of a list, as the page's state may hold it, the first node counts. */
export const node: FieldKind<NodeDefinition> = fieldKind<NodeDefinition>({
  ...NodeDefinition,
  read(value) {
    if (Array.isArray(value)) return value.length > 0 ? node.read(value[0]) : (undefined as never);
    return readNode(toMap(value));
  },
});

/** Several children. A list among them stands for its own nodes, and what is no node at all leaves its place empty. */
export const nodes = fieldKind<readonly NodeDefinition[]>({
  ...listOf(node),
  read(value, report) {
    if (!Array.isArray(value)) throw wrongKind('a list', value);
    return value.flat(Number.POSITIVE_INFINITY).map((item, place) => readPart(node, item, place, report) ?? nothing());
  },
});

/** Words, or a node in their place. */
export const wordsOrNode = fieldKind<string | NodeDefinition>({
  read: (value) => (isNode(value) || (isMap(value) && value.template) ? node.read(value) : text.read(value)),
  write: (value) => (typeof value === 'string' ? value : node.write(value)),
  text: (value) => (typeof value === 'string' ? value : node.text(value)),
});

const empty = Symbol('empty');

function nothing(): NodeDefinition {
  return { ...NodeDefinition.defaults, [empty]: true } as NodeDefinition;
}

/** Whether it only keeps the place of what is no node. */
export function isEmpty(node: NodeDefinition): boolean {
  return empty in node;
}

/** The text by which a component is known. The scroll key wins when a document gives both. */
export function keyText({ scrollKey, key }: Partial<Pick<NodeDefinition, 'key' | 'scrollKey'>>): string | undefined {
  return writtenIn(scrollKey ?? key);
}

/**
 * What tells a component from others, wherever it stands: its key, else the name under which its value is sent. Options
 * of one choice share that, and differ in what they stand for.
 */
export function identityOf(node: Pick<NodeDefinition, 'key' | 'scrollKey' | 'parameters'>): string | undefined {
  const { formId, value } = node.parameters;
  const own = typeof value === 'string' || typeof value === 'number' ? value : '';
  return keyText(node) ?? (formId ? JSON.stringify([formId, own]) : undefined);
}

export function isNode(value: unknown): value is JsonMap & { readonly type: string } {
  return isMap(value) && typeof value.type === 'string';
}
