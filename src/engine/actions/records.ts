import {
  anyValue,
  boolean,
  type Codec,
  essential,
  type Field,
  listOf,
  map,
  mapOf,
  oneOf,
  required,
  text,
  withFieldFactory,
} from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { createConvertingCodec } from '../nodes/convert';

/**
 * Schemas for the actions that a page document can contain, and for the operations with which these actions change the
 * page's state.
 */

export const actionTypes = [
  'get',
  'post',
  'put',
  'patch',
  'delete',
  'navigation',
  'productProvider',
  'search',
  'internal',
  'scrollTo',
] as const;
export type ActionType = (typeof actionTypes)[number];

const operators = [
  'set',
  'sum',
  'subtract',
  'multiply',
  'divide',
  'range',
  'gt',
  'lt',
  'gte',
  'lte',
  'eq',
  'ne',
  'and',
  'or',
  'insert',
  'insertAll',
  'insertAt',
  'replaceAt',
  'replaceRange',
  'removeLast',
  'removeAt',
  'removeAll',
  'add',
  'addAll',
  'update',
  'remove',
  'clear',
  'invalid',
] as const;
export type Operator = (typeof operators)[number];

export const textOrNull = createConvertingCodec((value) => (value === null ? null : text.read(value)));

const operator = oneOf(operators);
const anyOperator = withFieldFactory<Operator>({
  ...text,
  read: (value) => operators.find((name) => name === text.read(value)) ?? 'invalid',
});

/** The codec of component properties that contain an action. */
export const action = withFieldFactory(lazyCodec((): Codec<ActionDefinition> => ActionDefinition));

export interface CalculationStep {
  readonly value: unknown;
  readonly operation: Operator | undefined;
  readonly additionalOperations: readonly CalculationStep[];
  readonly tempVarName: string | undefined;
  readonly reverse: boolean;
}
/**
 * A further step of a calculation. Its first operand is the result of the previous step, so a step needs no `targetId`
 * and no `path`.
 */
export const CalculationStep = record('CalculationStep', {
  /**
   * The second operand: a number, another entry of the same state ("[path:price]"), or an earlier result ("[var:sum]").
   */
  value: anyValue(),
  /** The operation, such as "sum" or "multiply". If an operand is not a number, the result is 0. */
  operation: essential(operator()),
  /** Further steps of the calculation. They run in the order of the list. */
  additionalOperations: essential(listOf(lazyCodec((): Codec<CalculationStep> => CalculationStep))([])),
  /**
   * A name for the result. Other operations can then read the result as "[var:name]". Without a name, only the next
   * step can use the result.
   */
  tempVarName: essential(text()),
  /**
   * Swaps the operands of "subtract" and "divide". The calculation is then `value` minus the entry, or `value` divided
   * by the entry.
   */
  reverse: essential(boolean(false)),
});

/**
 * A calculation that starts with the value of a state's entry. The entry itself doesn't change: the result is stored as
 * a variable.
 */
export const Calculation = record('Calculation', {
  ...CalculationStep.fields,
  /** The id of the state. */
  targetId: essential(text()),
  /** The name of the entry that is the first operand. */
  path: essential(text()),
  /** The action to run after the calculation. This action can read the results. */
  whenDone: action(),
});
export type Calculation = RecordOf<typeof Calculation>;

export interface LogicCondition extends Omit<CalculationStep, 'additionalOperations'> {
  readonly targetId: string | undefined;
  readonly path: string | undefined;
  readonly additionalOperations: readonly LogicCondition[];
}
/** A single condition in the list of an "and" or "or" condition. */
export const LogicCondition = record('LogicCondition', {
  /** The id of the state to read. Leave it out if the operator is "and" or "or". */
  targetId: essential(text()),
  /** The name of the entry to compare. Not needed for "and" and "or". */
  path: essential(text()),
  /**
   * The value to compare the entry with. It can also be another entry ("[path:price]") or an earlier result
   * ("[var:sum]"). For "range", write both limits: "5|:|10" is true from 5 to 10.
   */
  value: anyValue(),
  /**
   * The comparison, such as "eq" or "gt". Without an `operation`, the condition is true if the entry itself is true.
   */
  operation: essential(operator()),
  /** The conditions to combine, if the operation is "and" or "or". Other operations ignore this list. */
  additionalOperations: essential(listOf(lazyCodec((): Codec<LogicCondition> => LogicCondition))([])),
  /** A name for the result. Other operations can then read the result as "[var:name]". */
  tempVarName: essential(text()),
  /** Swaps the two values that are compared. For example, "gt" is then true if `value` is greater than the entry. */
  reverse: essential(boolean(false)),
});

/** A condition, with the actions to run if it is true or false. */
export const LogicReaction = record('LogicReaction', {
  ...LogicCondition.fields,
  /** The action to run if the condition is true. */
  whenTrue: action(),
  /** The action to run if the condition is false. */
  whenFalse: action(),
});
export type LogicReaction = RecordOf<typeof LogicReaction>;

const Expression = record('Expression', {
  /** The kind of change. "set" replaces the value of the entry. The other operations change an array or an object. */
  operation: required(operator()),
  /**
   * The new value. It can also be another entry of the same state ("[path:price]") or the result of a calculation
   * ("[var:sum]").
   */
  value: anyValue(),
  /** For an array, the positions to change, counted from 0. For an object, the keys. */
  args: listOf(anyValue)([]),
});

/** Changes one entry of a state. For example, the change can set a new value, or add an element to an array. */
export const ExpressionBinding = record('ExpressionBinding', {
  /** The id of the state. */
  targetId: required(text()),
  /** The name of the entry to change. */
  path: required(text()),
  /** The change to make. */
  expression: required(nested(Expression)()),
});
export type ExpressionBinding = RecordOf<typeof ExpressionBinding>;

/** A change to one entry of a state, as part of a response. */
export const ExpressionBindingDocument = record('ExpressionBindingDocument', {
  ...ExpressionBinding.fields,
  expression: required(
    nested(record('ExpressionDocument', { ...Expression.fields, operation: required(anyOperator()) }))(),
  ),
});

/** Replaces the node on the page that has the given `nodeId`. */
export const NodeReplacement = record('NodeReplacement', {
  /** The `nodeId` of the node to replace. */
  targetNodeId: required(text()),
  /**
   * The new node. Give it the same `nodeId` as the node that it replaces, so that the new node can be replaced later,
   * too.
   */
  widget: required(map()),
});
export type NodeReplacement = RecordOf<typeof NodeReplacement>;

export interface ActionDefinition {
  readonly type: ActionType;
  readonly url: string | undefined;
  readonly parameters: Readonly<Record<string, string | null>>;
  readonly reactions: readonly ExpressionBinding[] | undefined;
  readonly reactionsFallback: readonly ExpressionBinding[] | undefined;
  readonly partialUpdates: readonly NodeReplacement[] | undefined;
  readonly partialUpdatesFallback: readonly NodeReplacement[] | undefined;
  readonly queue: string | undefined;
  readonly logicReactions: readonly LogicReaction[];
  readonly mathematicalReactions: readonly Calculation[];
}
export const ActionDefinition = record(
  'ActionDefinition',
  {
    /**
     * "get", "post", "put", "patch" and "delete" send a request to the backend. "navigation" opens a page. "internal"
     * only changes the state and the nodes of the page.
     */
    type: essential(oneOf(actionTypes)('navigation')),
    /**
     * The URL of the request, the route of the page to open, or the name of an action that the app runs itself, such as
     * "action:share_text".
     */
    url: essential(text()),
    /** The parameters to pass to the request, the new page or the app action. Each value is a string or null. */
    parameters: mapOf(textOrNull)({}),
    /** Changes to the state of the page. The app makes them immediately, before it sends the request. */
    reactions: listOf(ExpressionBinding)(),
    /** Changes to the state of the page that are made if the request fails. */
    reactionsFallback: listOf(ExpressionBinding)(),
    /**
     * New nodes, each of which replaces a node on the page. The old nodes are replaced immediately, before the request
     * is sent.
     */
    partialUpdates: listOf(NodeReplacement)(),
    /** New nodes, each of which replaces a node on the page if the request fails. */
    partialUpdatesFallback: listOf(NodeReplacement)(),
    /**
     * The name of a queue. Requests in the same queue are sent one after the other, independently of other queues. If
     * several requests to the same URL are waiting, they are sent as one request, with a JSON array of their parameters
     * under `agregated`. If the responses to several actions update the same total, put these actions into the same
     * queue. The last response then has the right total.
     */
    queue: text(),
    /** Conditions on the state of the page, each with the actions to run if it is true or false. */
    logicReactions: listOf(LogicReaction)([]),
    /** Calculations with entries of the page's state. They run before everything else in this action. */
    mathematicalReactions: listOf(Calculation)([]),
  },
  { dropEmptyLists: true },
);

export function isActionField({ codec }: Field<unknown>): boolean {
  return codec.read === action.read;
}

/**
 * Creates a codec for a record that is declared later in this file. This is needed for records that refer to each
 * other.
 */
function lazyCodec<T>(type: () => Codec<T>): Codec<T> {
  return {
    read: (value, report) => type().read(value, report),
    write: (value) => type().write(value),
    format: (value) => type().format(value),
  };
}
