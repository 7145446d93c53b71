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
 * The results of calculations and conditions, by name. Documents use a result as "[var:name]". Each run of an action
 * has its own results.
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
   * Changes one entry, and returns whether its value has changed. Doesn't create missing entries.
   * A response that is older than the shopper's latest edit can't replace the edit. Example: the shopper has chosen
   * Tuesday, and the response sets Friday. Friday is then only shown if the backend refuses Tuesday. Operations that do
   * more than set a value, such as "insert", are always applied.
   */
  applyBinding(
    { targetId, path, expression }: ExpressionBinding,
    variables: Variables,
    source: Source = new Edit(),
  ): boolean {
    const state = this.states.findOrCreateDeclaredState(targetId);
    if (!state?.has(path)) return false;
    const { operation, value, args } = expression;
    const operand = resolveOperand(value, variables, state);
    const currentSource = state.sourceOfEntry(path);
    const isOlderThanCurrentValue = currentSource !== undefined && !source.reflects(currentSource);
    if (isOlderThanCurrentValue && operation === 'set') {
      state.applyOlderValue(path, operand, source);
      return false;
    }
    const assign = (current: unknown) => assignments[operation]?.(current, operand, args);
    const newValue = assign(state.get(path));
    // The new value is undefined if the operation doesn't exist or doesn't suit the entry. Example: nothing can be
    // inserted into a number.
    if (newValue === undefined) return false;
    if (isOlderThanCurrentValue) return state.changeWithRollBackValues(path, (current) => assign(current) ?? current);
    return storeValue(state, path, newValue, source);
  }

  /**
   * Applies the state changes of a response. If a change fails, reports the error and continues with the next change.
   */
  applyBindings(bindings: readonly ExpressionBinding[], roundTrip?: RoundTrip): void {
    for (const binding of bindings) runOrReport(() => this.applyBinding(binding, new Map(), roundTrip), this.report);
  }

  /**
   * Evaluates a condition, and stores the result as a variable, so that later steps of the action can use it. Returns
   * undefined if the entry to compare doesn't exist. In that case, neither branch of the condition runs.
   */
  evaluateConditionIntoVariables(condition: Condition, variables: Variables): boolean | undefined {
    // Without an operation, a boolean entry is itself the result. Documents can read the entry directly with
    // "[path:name]", so no variable is needed.
    const entry = condition.operation ? undefined : this.readTargetEntry(condition);
    if (typeof entry === 'boolean') return entry;
    const result = this.compareEntryOrCombineConditions(condition, variables);
    if (result !== undefined && condition.tempVarName) variables.set(condition.tempVarName, result);
    return result;
  }

  /**
   * Compares an entry with the value of the condition, or combines the results of the conditions inside an "and" or
   * "or". Returns undefined if the entry doesn't exist, and false if the condition has no valid operation.
   */
  private compareEntryOrCombineConditions(condition: Condition, variables: Variables): boolean | undefined {
    const { operation, path = '', value, reverse, additionalOperations } = condition;
    const compare = (operation && comparisons[operation]) ?? (() => false);
    if (operation === 'and' || operation === 'or') {
      const results = additionalOperations.map((inner) => this.evaluateConditionIntoVariables(inner, variables));
      return compare(undefined, results, reverse);
    }
    const state = this.findTargetStateWithEntry(condition);
    return state && compare(state.get(path), resolveOperand(value, variables, state), reverse);
  }

  /**
   * Runs a calculation on the value of a state entry, and stores the result of each step as a variable. The entry
   * itself doesn't change.
   */
  calculateIntoVariables(calculation: Calculation, variables: Variables): void {
    const state = this.findTargetStateWithEntry(calculation);
    const current = state?.get(calculation.path ?? '');
    if (state && current !== null) calculateStep(calculation, current, variables, state);
  }

  private readTargetEntry(place: EntryPlace): unknown {
    return this.findTargetStateWithEntry(place)?.get(place.path ?? '');
  }

  private findTargetStateWithEntry({ targetId, path }: EntryPlace): ContextState | undefined {
    const state = targetId === undefined ? undefined : this.states.findOrCreateDeclaredState(targetId);
    return path !== undefined && state?.has(path) ? state : undefined;
  }
}

/** Stores a new value of an entry, with its source. Returns whether the value has changed. */
function storeValue(state: ContextState, path: string, newValue: unknown, source: Source): boolean {
  const currentValue = state.get(path);
  const isChanged = !deepEqual(newValue, currentValue);
  // Store an edit by the shopper even if the value stays the same, so that no older response can overwrite the value.
  // Don't store unchanged values from observers, because observers often run without changing anything.
  const isByShopper = source instanceof Edit && !source.isMadeByObserver;
  if (isChanged) state.set(path, newValue, source);
  else if (isByShopper) state.set(path, currentValue, source);
  return isChanged;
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
