import type { ActionCall } from '../../engine/actions/actionCall';
import { RequestParameters } from '../../engine/actions/callParameters';
import type { Texts } from '../../network/dependencies';
import { methodHasBody } from '../../network/network';
import { omitSecrets, parseParameterSets } from '../../network/parameters';
import { isTrue } from '../../platform/settings';
import type { ActionRequest } from './actionHandler';
import { omitAppParameters } from './loadPage';

/**
 * Merges calls that have waited in a queue together, so that they are sent as one request. Its parameter "agregated"
 * (the backend's spelling) contains a list with the parameters of each call.
 */
export function listAllParametersInLastCall(calls: readonly ActionCall[]): ActionCall {
  // URLs must not contain secrets, so these are only sent in a body.
  const maySendSecrets = calls.every(({ type }) => methodHasBody(type));
  const parameterSets = calls.map((call) => omitAppParameters(maySendSecrets ? call.parameters : omitSecrets(call)));
  return {
    // The calls only differ in their parameters, and the last one receives the response.
    ...(calls.at(-1) as ActionCall),
    parameters: { agregated: JSON.stringify(parameterSets), ...collectControlParameters(calls) },
    secretKeys: maySendSecrets ? calls.flatMap(({ secretKeys }) => secretKeys) : [],
  };
}

/** Returns parameters such as `forceUpdate`. They apply to the whole request if one of the calls has them. */
function collectControlParameters(calls: readonly ActionCall[]): Texts {
  const isSetInAnyCall = (key: string) => calls.some(({ parameters }) => isTrue(parameters[key]));
  const keys = Object.keys(RequestParameters.fields).filter(isSetInAnyCall);
  return Object.fromEntries(keys.map((key) => [key, 'true']));
}

/**
 * Splits the request of an app action into one request for each set of parameters. The parameter "agregated" (the
 * backend's spelling) says how many there are:
 * - Without it, the parameters are the only set.
 * - "true": the same, but a request that the action sends afterwards must contain the parameters in a list. The flag
 *   `inList` says so.
 * - A JSON list, such as '[{"id": "1"}, {"id": "2"}]': each item is a set, and all other parameters are ignored.
 */
export function splitByParameterSets(request: ActionRequest): readonly ActionRequest[] {
  const { agregated, ...others } = request.parameters ?? {};
  if (agregated === undefined) return [{ ...request, parameters: others }];
  if (agregated === 'true') return [{ ...request, parameters: others, inList: true }];
  return parseParameterSets(agregated).map((parameters, index, sets) => ({
    ...request,
    parameters,
    // The list comes from the document, so it contains neither secrets nor the values of inputs.
    secretKeys: [],
    filledIn: {},
    inList: true,
    // Many actions reload the page at their end. With this flag they don't, so that only the last one reloads it.
    anotherCallFollows: request.anotherCallFollows || index < sets.length - 1,
  }));
}
