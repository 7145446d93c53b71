import {
  anything,
  type Field,
  fieldKind,
  type Kind,
  listOf,
  map,
  mapOf,
  oneOf,
  required,
  text,
  truth,
  vital,
} from '../../records/kinds';
import { nested, type Of, record } from '../../records/record';
import { converted } from '../nodes/convert';

/** What a document tells the app to do when something happens on a page, and the operations on the page's state. */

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

export const textOrNull = converted((value) => (value === null ? null : text.read(value)));

const operator = oneOf(operators);
const anyOperator = fieldKind<Operator>({
  ...text,
  read: (value) => operators.find((name) => name === text.read(value)) ?? 'invalid',
});

/** A component's action property. */
export const action = fieldKind(later((): Kind<ActionDefinition> => ActionDefinition));

export interface CalculationStep {
  readonly value: unknown;
  readonly operation: Operator | undefined;
  readonly additionalOperations: readonly CalculationStep[];
  readonly tempVarName: string | undefined;
  readonly reverse: boolean;
}
/** One more step. It goes on with the result of the one before, so it names no state. */
export const CalculationStep = record('CalculationStep', {
  /** What it calculates with: a number, another entry of the state, or an earlier result. */
  value: anything(),
  operation: vital(operator()),
  /** Further steps, in their order. */
  additionalOperations: vital(listOf(later((): Kind<CalculationStep> => CalculationStep))([])),
  /** The name of the result: "[var:name]" reads it. Without one it is only there for the next step. */
  tempVarName: vital(text()),
  /** The value comes first: "subtract" takes from it, and "divide" divides it. */
  reverse: vital(truth(false)),
});

/** A calculation with an entry of a state, which stays as it is. */
export const Calculation = record('Calculation', {
  ...CalculationStep.fields,
  /** The id of the state. */
  targetId: vital(text()),
  /** The entry that it begins with. */
  path: vital(text()),
  /** What follows. It can read the results. */
  whenDone: action(),
});
export type Calculation = Of<typeof Calculation>;

export interface LogicCondition extends Omit<CalculationStep, 'additionalOperations'> {
  readonly targetId: string | undefined;
  readonly path: string | undefined;
  readonly additionalOperations: readonly LogicCondition[];
}
/** One of the conditions that "and" or "or" joins. */
export const LogicCondition = record('LogicCondition', {
  /** The id of the state. "and" and "or" need none. */
  targetId: vital(text()),
  /** The entry to look at. */
  path: vital(text()),
  /** What it is compared with: a value, another entry of the state, or an earlier result. For "range" it is "5|:|10". */
  value: anything(),
  /** Without one, the entry itself is "true" or "false". */
  operation: vital(operator()),
  /** The conditions that "and" and "or" join. No other operation looks at them. */
  additionalOperations: vital(listOf(later((): Kind<LogicCondition> => LogicCondition))([])),
  /** The name of the result: "[var:name]" reads it. */
  tempVarName: vital(text()),
  /** The value comes first: "gt" asks whether it is greater than the entry. */
  reverse: vital(truth(false)),
});

/** A condition, and what follows from it. */
export const LogicReaction = record('LogicReaction', {
  ...LogicCondition.fields,
  whenTrue: action(),
  whenFalse: action(),
});
export type LogicReaction = Of<typeof LogicReaction>;

const Expression = record('Expression', {
  operation: required(operator()),
  /** A value, another entry of the state, or the result of a calculation. */
  value: anything(),
  /** Where in a list, or under which key of a map. */
  args: listOf(anything)([]),
});

/** A new value for one entry of a state. */
export const ExpressionBinding = record('ExpressionBinding', {
  /** The id of the state. */
  targetId: required(text()),
  /** The entry that changes. */
  path: required(text()),
  expression: required(nested(Expression)()),
});
export type ExpressionBinding = Of<typeof ExpressionBinding>;

/** The same in an answer of the backend, where an unknown operator does nothing instead of failing. */
export const ExpressionBindingDocument = record('ExpressionBindingDocument', {
  ...ExpressionBinding.fields,
  expression: required(
    nested(record('ExpressionDocument', { ...Expression.fields, operation: required(anyOperator()) }))(),
  ),
});

/** A part of the page that takes the place of the node with this "nodeId". */
export const NodeReplacement = record('NodeReplacement', {
  targetNodeId: required(text()),
  /** The new node. It has the "nodeId" itself, too: else no later update finds it. */
  widget: required(map()),
});
export type NodeReplacement = Of<typeof NodeReplacement>;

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
    /** "get", "post", "put", "patch" and "delete" ask the backend, "navigation" opens a page, "internal" sends nothing. */
    type: vital(oneOf(actionTypes)('navigation')),
    /** The address to ask, the route to open, or the name of something that the app does: "action:share_text". */
    url: vital(text()),
    /** All of them are texts. */
    parameters: mapOf(textOrNull)({}),
    /** New values for the state of the page, at once. */
    reactions: listOf(ExpressionBinding)(),
    /** Those for when it fails. */
    reactionsFallback: listOf(ExpressionBinding)(),
    /** Nodes of the page that take the place of others, at once. */
    partialUpdates: listOf(NodeReplacement)(),
    /** Those for when it fails. */
    partialUpdatesFallback: listOf(NodeReplacement)(),
    /**
     * What has the same queue is sent one after the other, and need not wait for other queues. Calls of one address
     * that have waited come together, with a JSON list of their parameters under "agregated". Actions that calculate the
     * same sum belong in one.
     */
    queue: text(),
    /** Conditions on the state of the page, each with the actions that follow. */
    logicReactions: listOf(LogicReaction)([]),
    /** Calculations, before all else. */
    mathematicalReactions: listOf(Calculation)([]),
  },
  { dropEmptyLists: true },
);

export function isAction({ kind }: Field<unknown>): boolean {
  return kind.read === action.read;
}

/** Records that hold each other: the table is looked up when it is used, not when it is declared. */
function later<T>(type: () => Kind<T>): Kind<T> {
  return {
    read: (value, report) => type().read(value, report),
    write: (value) => type().write(value),
    text: (value) => type().text(value),
  };
}
