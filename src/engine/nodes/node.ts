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
  present,
  readPart,
  required,
  text,
  truth,
} from '../../records/kinds';
import { copy, nested, type Of, record } from '../../records/record';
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
function once<T>(read: (document: JsonMap) => T): (document: JsonMap) => T {
  const known = new WeakMap<JsonMap, T>();
  return (document) => {
    const found = known.get(document);
    if (found !== undefined) return found;
    const made = read(document);
    known.set(document, made);
    return made;
  };
}

const readContext = once(NodeContext.read);
const context = fieldKind<NodeContext>({ ...NodeContext, read: (value) => readContext(map.read(value)) });

/** The state that a part of a page declares. What is wrong with it is told when it is drawn. */
export function contextIn(part: unknown): NodeContext | undefined {
  const declared = isMap(part) && isMap(part.context) ? part.context : undefined;
  return declared && readPart(context, declared, 'context', () => {});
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
  parameters: required(listOf(map)()),
  conditions: listOf(mapOf(text))(),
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

const readMap = once((document: JsonMap) => {
  try {
    return NodeDefinition.read(document);
  } catch (mistake) {
    return unreadable(document, mistake);
  }
});

/**
 * A child: a node, or its JSON text. One that can't be read becomes an empty box on screen, and its siblings live.
 * Of a list, as the page's state may hold it, the first node counts.
 */
export const node: FieldKind<NodeDefinition> = fieldKind<NodeDefinition>({
  ...NodeDefinition,
  read(value) {
    if (Array.isArray(value)) return value.length > 0 ? node.read(value[0]) : (undefined as never);
    return readMap(toMap(value));
  },
});

/** Several children. A list among them stands for its own nodes, and what is no node at all costs only itself. */
export const nodes = fieldKind<readonly NodeDefinition[]>({
  ...listOf(node),
  read(value) {
    if (!Array.isArray(value)) throw wrongKind('a list', value);
    return value.flat(Number.POSITIVE_INFINITY).map((item) => {
      try {
        return node.read(item);
      } catch (mistake) {
        return unreadable({}, mistake);
      }
    });
  },
});

const mistakes = new WeakMap<NodeDefinition, unknown>();

function unreadable(document: JsonMap, mistake: unknown): NodeDefinition {
  const type = typeof document.type === 'string' ? document.type : undefined;
  const made = copy(NodeDefinition.defaults, { type, parameters: document });
  mistakes.set(made, mistake);
  return made;
}

/** Why a node could not be read. */
export function mistakeIn(node: NodeDefinition): unknown {
  return mistakes.get(node);
}

/** The text by which a component is known. The scroll key wins when a document gives both. */
export function keyText({ scrollKey, key }: Pick<NodeDefinition, 'key' | 'scrollKey'>): string | undefined {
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
