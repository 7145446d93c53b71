import { deepEqual } from '../../records/values';
import type {
  Calculation,
  CalculationStep,
  ExpressionBinding,
  LogicCondition,
  LogicReaction,
} from '../actions/records';
import type { ContextDataStore } from './contextDataStore';
import type { ContextState } from './contextState';
import { assignments, calculations, comparisons } from './operators';
import { runOrReport } from './runOrReport';
import { Edit, type RoundTrip, type Source } from './timeline';

/**
 * Results of calculations and conditions, which documents use as "[var:name]". They exist during one run of an action.
 */
export type Variables = Map<string, unknown>;
type Condition = LogicCondition | LogicReaction;
/** The id of a state, and the name of one of its entries. */
type EntryPlace = Pick<LogicCondition, 'targetId' | 'path'>;

/** Evaluates the calculations and conditions that documents define, and applies their state changes. */
export class StateEngine {
  constructor(
    readonly states: ContextDataStore,
    private readonly report: (error: unknown) => void,
  ) {}

  /**
   * Changes one entry, and returns whether its value has changed. Doesn't create missing entries. If a response is
   * older than the shopper's latest edit, a value set by the response doesn't replace the edit. It is only kept in case
   * the edit is rolled back. Other operations, such as "insert", are always applied.
   */
  applyBinding(
    { targetId, path, expression }: ExpressionBinding,
    variables: Variables,
    source: Source = new Edit(),
  ): boolean {
    const state = this.states.findOrCreateDeclaredState(targetId);
    if (!state?.has(path)) return false;
    const operand = resolveOperand(expression.value, variables, state);
    const currentSource = state.sourceOfEntry(path);
    const isOutdated = currentSource !== undefined && !source.reflects(currentSource);
    if (isOutdated && expression.operation === 'set') {
      state.storeForRollBack(path, operand, source);
      return false;
    }
    const assign = (value: unknown) => assignments[expression.operation]?.(value, operand, expression.args);
    const newValue = assign(state.get(path));
    // The operation doesn't exist, or can't be applied to this value, such as adding a number to a list.
    if (newValue === undefined) return false;
    if (isOutdated) return state.changeWithRollBackValues(path, (value) => assign(value) ?? value);
    return storeValue(state, path, newValue, source);
  }

  /** Applies the state changes of a response. A change that fails is reported, and the others are still applied. */
  applyBindings(bindings: readonly ExpressionBinding[], roundTrip?: RoundTrip): void {
    for (const binding of bindings) runOrReport(() => this.applyBinding(binding, new Map(), roundTrip), this.report);
  }

  /**
   * Evaluates a condition. The result of a comparison is also stored as a variable, so that later steps of the action
   * can use it. Returns undefined if the entry to compare doesn't exist. Neither branch of the condition runs then.
   */
  evaluateConditionIntoVariables(condition: Condition, variables: Variables): boolean | undefined {
    const { operation, path = '', value } = condition;
    if (operation === 'and' || operation === 'or') return this.combineInnerConditions(condition, variables);
    const state = this.findTargetStateWithEntry(condition);
    if (!state) return undefined;
    const current = state.get(path);
    // Without an operation, the result is the boolean entry itself. It isn't stored as a variable, because documents
    // can already use it as "[path:name]".
    if (!operation && typeof current === 'boolean') return current;
    return compareAndStore(condition, current, resolveOperand(value, variables, state), variables);
  }

  /** Evaluates the conditions inside an "and" or "or", and combines their results. */
  private combineInnerConditions(condition: Condition, variables: Variables): boolean {
    const results = condition.additionalOperations.map((inner) =>
      this.evaluateConditionIntoVariables(inner, variables),
    );
    return compareAndStore(condition, undefined, results, variables);
  }

  /**
   * Runs a calculation on the value of a state entry, and stores the result of each step as a variable. The entry
   * itself doesn't change.
   */
  runCalculation(calculation: Calculation, variables: Variables): void {
    const state = this.findTargetStateWithEntry(calculation);
    const current = state?.get(calculation.path ?? '');
    if (state && current !== null) calculateStep(calculation, current, variables, state);
  }

  private findTargetStateWithEntry({ targetId, path }: EntryPlace): ContextState | undefined {
    const state = targetId === undefined ? undefined : this.states.findOrCreateDeclaredState(targetId);
    return path !== undefined && state?.has(path) ? state : undefined;
  }
}

/** Stores a new value of an entry, with its source. Returns whether it differs from the current value. */
function storeValue(state: ContextState, path: string, newValue: unknown, source: Source): boolean {
  const currentValue = state.get(path);
  const isChanged = !deepEqual(newValue, currentValue);
  // An edit by the shopper is stored even if the value stays the same, so that no older response can overwrite the
  // value. An edit by observers isn't, because observers often run without changing anything.
  const isByShopper = source instanceof Edit && !source.isMadeByObserver;
  if (isChanged) state.set(path, newValue, source);
  else if (isByShopper) state.set(path, currentValue, source);
  return isChanged;
}

/** Compares two values and stores the result as a variable. Conditions without a valid operation are false. */
function compareAndStore(
  { operation, reverse, tempVarName }: Condition,
  current: unknown,
  operand: unknown,
  variables: Variables,
): boolean {
  const compare = operation && comparisons[operation];
  const result = compare?.(current, operand, reverse) ?? false;
  if (tempVarName) variables.set(tempVarName, result);
  return result;
}

/**
 * Runs one step of a calculation, and then the steps that continue with its result. Returns the result of the last
 * step.
 */
function calculateStep(step: CalculationStep, current: unknown, variables: Variables, state: ContextState): unknown {
  const operand = resolveOperand(step.value, variables, state);
  const calculate = step.operation && calculations[step.operation];
  let result: unknown = calculate?.(current, operand, step.reverse) ?? 0;
  if (step.tempVarName) variables.set(step.tempVarName, result);
  for (const next of step.additionalOperations) result = calculateStep(next, result, variables, state);
  return result;
}

/**
 * Returns the value of an operand. "[path:name]" stands for another entry of the state, and "[var:name]" for a
 * variable.
 */
function resolveOperand(operand: unknown, variables: Variables, state: ContextState): unknown {
  if (typeof operand !== 'string' || !operand.endsWith(']')) return operand;
  const isPath = operand.startsWith('[path:');
  if (!isPath && !operand.startsWith('[var:')) return operand;
  const name = operand.replaceAll(isPath ? '[path:' : '[var:', '').replaceAll(']', '');
  const values = isPath ? state : variables;
  if (!values.has(name)) throw new Error(`The provided ${isPath ? 'path' : 'var name'} doesn't exists.`);
  return values.get(name);
}
