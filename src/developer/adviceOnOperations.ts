import { comparisons } from '../engine/state/operators';
import { isMap, type JsonMap } from '../records/codecs';
import { quoteShortened } from './adviceOnUnreadableResponses';

/** Finds calculations whose result can't be used anywhere, because their last step doesn't give it a name. */
export function findUnnamedCalculationResults({ mathematicalReactions: calculations }: JsonMap): readonly string[] {
  const lastOf = (step: JsonMap): JsonMap => {
    const next = Array.isArray(step.additionalOperations) && step.additionalOperations.at(-1);
    return isMap(next) ? lastOf(next) : step;
  };
  const all = Array.isArray(calculations) ? calculations.filter(isMap) : [];
  return all
    .filter((calculation) => !lastOf(calculation).tempVarName)
    .map(({ path }) => `The last step of the calculation with "${path}" has no "tempVarName", so its result is lost.`);
}

/** Finds properties of a condition that have no effect, because the condition's operation doesn't use them. */
export function describeIgnoredPartsOfCondition({
  operation,
  path,
  additionalOperations: others,
}: JsonMap): readonly string[] {
  if (typeof operation !== 'string' || !(operation in comparisons)) return [];
  if (['and', 'or'].includes(operation))
    return path ? [`"${operation}" ignores its "path". Put the conditions to join into "additionalOperations".`] : [];
  const isIgnored = Array.isArray(others) && others.length > 0;
  return isIgnored ? [`"${operation}" ignores "additionalOperations". To join conditions, use "and" or "or".`] : [];
}

/** Finds texts with a placeholder such as "[path:total]" that the app doesn't replace. */
export function describeMisplacedPlaceholders(properties: JsonMap): readonly string[] {
  return Object.entries(properties).flatMap(([key, value]) => {
    if (typeof value !== 'string' || !/\[(path|var):.*\]/.test(value)) return [];
    const isReplaced = key === 'value' && 'operation' in properties && /^\[.*\]$/.test(value);
    if (isReplaced) return [];
    return [
      `${quoteShortened(value)} is not replaced by a value. "[path:...]" and "[var:...]" work only as the whole "value" of an operation.`,
    ];
  });
}
