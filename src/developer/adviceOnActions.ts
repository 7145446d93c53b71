/*
 * Turns one action into a list of warning texts, which is empty if nothing was found. Boolean
 * values are first checked against the shared parameter records, whatever the URL. Only the URL of
 * an app action leads to a lookup, and the record found there drives a second boolean check and
 * the check of names.
 */
import {
  CallParameters,
  CompanionParameters,
  doesAppUseActionParameter,
  OpeningParameters,
  RequestParameters,
} from '../engine/actions/callParameters';
import { isAppActionUrl } from '../engine/actions/roles';
import { isMap, type JsonMap } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { findAction } from '../services/actions/actionHandlers';
import { describeInvalidBooleanReadAsFalse } from './adviceOnBooleans';

/** The parameters that every action accepts. */
const commonParameterRecords = [CallParameters, CompanionParameters, RequestParameters, OpeningParameters];

/**
 * Finds mistakes in an action: a "url" that has no effect, and invalid values of boolean parameters. For the app's own
 * actions, also finds unknown and missing parameters.
 */
export async function findActionMistakes({ type, url, parameters = {} }: JsonMap): Promise<readonly string[]> {
  // An "internal" action without a text as "url" also ends here, so it gets no warning.
  if (typeof url !== 'string' || !isMap(parameters)) return [];
  if (type === 'internal')
    return ['An action of the type "internal" ignores its "url". To send a request, use "post" or "get".'];
  const commonMistakes = commonParameterRecords.flatMap((record) => findInvalidBooleans(url, parameters, record));
  if (!isAppActionUrl(url)) return commonMistakes;
  const parameterRecord = (await findAction(url))?.parameterRecord;
  if (!parameterRecord) return [...commonMistakes, `There is no action "${url}".`];
  return [
    ...commonMistakes,
    ...findInvalidBooleans(url, parameters, parameterRecord),
    ...checkParameterNames(url, parameters, parameterRecord),
  ];
}

function findInvalidBooleans(url: string, parameters: JsonMap, record: RecordType<Fields>): readonly string[] {
  // No state is passed, so a bound property is judged by its own "value".
  const warnings = Object.entries(parameters).map(([key, value]) =>
    describeInvalidBooleanReadAsFalse(record, key, value),
  );
  return warnings.filter((warning) => warning !== undefined).map((warning) => `${url}: ${warning}`);
}

function checkParameterNames(url: string, parameters: JsonMap, { fields }: RecordType<Fields>): readonly string[] {
  // A "*" among the fields makes every name known, but required fields are still checked.
  const isKnown = (key: string) =>
    '*' in fields || key in fields || key in CallParameters.fields || doesAppUseActionParameter(key);
  // Only the key has to be present: an empty or null value doesn't count as missing. A misspelled
  // required name can give two warnings, one for the missing "id" and one for the unknown "ID".
  const missing = Object.keys(fields).filter((key) => fields[key]?.required && !(key in parameters));
  const unknown = Object.keys(parameters).filter((key) => !isKnown(key));
  return [
    ...missing.map((key) => `${url}: "${key}" is missing.`),
    ...unknown.map((key) => `${url}: There is no parameter "${key}".`),
  ];
}
