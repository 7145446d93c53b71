import {
  CallParameters,
  CompanionParameters,
  isParameterForApp,
  OpeningParameters,
  RequestParameters,
} from '../engine/actions/callParameters';
import { isAppActionUrl } from '../engine/actions/roles';
import { isMap, type JsonMap } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { findAction } from '../services/actions/actionHandlers';
import { warnAboutInvalidBoolean } from './adviceOnBooleans';

/** The parameters that every action accepts. */
const commonParameterRecords = [CallParameters, CompanionParameters, RequestParameters, OpeningParameters];

/**
 * Finds mistakes in an action: a "url" that has no effect, and texts that aren't valid where a boolean is expected. For
 * the app's own actions, also finds unknown and missing parameters.
 */
export async function findActionMistakes({ type, url, parameters = {} }: JsonMap): Promise<readonly string[]> {
  if (typeof url !== 'string' || !isMap(parameters)) return [];
  if (type === 'internal')
    return ['An action of the type "internal" ignores its "url". To send a request, use "post" or "get".'];
  const parameterRecord = isAppActionUrl(url) ? (await findAction(url))?.parameterRecord : undefined;
  const invalidBooleans = Object.entries(parameters).flatMap(([key, value]) =>
    [...commonParameterRecords, ...(parameterRecord ? [parameterRecord] : [])].flatMap(
      (record) => warnAboutInvalidBoolean(record as never, key, value) ?? [],
    ),
  );
  return [
    ...invalidBooleans.map((fault) => `${url}: ${fault}`),
    ...(isAppActionUrl(url) ? findMissingOrUnknownParameters(url, parameters, parameterRecord) : []),
  ];
}

function findMissingOrUnknownParameters(
  url: string,
  parameters: JsonMap,
  parameterRecord?: RecordType<Fields>,
): readonly string[] {
  const { fields } = parameterRecord ?? {};
  if (!fields) return [`There is no action "${url}".`];
  const isKnown = (key: string) =>
    '*' in fields || key in fields || key in CallParameters.fields || isParameterForApp(key);
  const missing = Object.keys(fields).filter((key) => fields[key]?.required && !(key in parameters));
  const unknown = Object.keys(parameters).filter((key) => !isKnown(key));
  return [
    ...missing.map((key) => `${url}: "${key}" is missing.`),
    ...unknown.map((key) => `${url}: There is no parameter "${key}".`),
  ];
}
