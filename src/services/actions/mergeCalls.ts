import type { ActionCall } from '../../engine/actions/actionCall';
import { RequestParameters } from '../../engine/actions/callParameters';
import type { Texts } from '../../network/dependencies';
import { methodHasBody } from '../../network/network';
import { omitSecrets, parseJsonParameterSets } from '../../network/parameters';
import { isTrueIgnoringCase } from '../../platform/settings';
import type { ActionRequest } from './actionHandler';
import { omitAppParameters } from './loadPage';

/**
 * Merges calls that have waited in a queue together, so that they are sent as one request. The parameter "agregated"
 * (the backend's spelling) of this request contains a list with the parameters of each call.
 */
export function mergeIntoLastCallAsJsonList(calls: readonly ActionCall[]): ActionCall {
  // A request without a body sends its parameters in the URL. URLs appear in logs, so secrets are left out there.
  const haveBodies = calls.every(({ type }) => methodHasBody(type));
  const sentCalls = haveBodies ? calls : calls.map(removeSecrets);
  const agregated = JSON.stringify(sentCalls.map(({ parameters }) => omitAppParameters(parameters)));
  const secretKeys = sentCalls.flatMap((call) => call.secretKeys);
  // The calls only differ in their parameters, and the last one receives the response.
  const lastCall = calls.at(-1) as ActionCall;
  return { ...lastCall, parameters: { agregated, ...collectControlParameters(calls) }, secretKeys };
}

function removeSecrets(call: ActionCall): ActionCall {
  return { ...call, parameters: omitSecrets(call), secretKeys: [] };
}

/**
 * Returns the parameters that control the app, such as `forceUpdate`. If one of the calls has such a parameter, it
 * applies to the whole request. Their value is always "true", so they contain no secrets.
 */
function collectControlParameters(calls: readonly ActionCall[]): Texts {
  const isSetInAnyCall = (key: string) => calls.some(({ parameters }) => isTrueIgnoringCase(parameters[key]));
  const keys = Object.keys(RequestParameters.fields).filter(isSetInAnyCall);
  return Object.fromEntries(keys.map((key) => [key, 'true']));
}

/**
 * Splits the request of an app action into one request for each set of parameters. The parameter "agregated" (the
 * backend's spelling) defines the sets:
 * - Without this parameter, all other parameters form one set.
 * - "true": all other parameters form one set. If the action then sends a request, the backend expects a list.
 * - A JSON list, such as '[{"id": "1"}, {"id": "2"}]': each item is a set, and all other parameters are ignored.
 */
export function splitByParameterSets(request: ActionRequest): readonly ActionRequest[] {
  const { agregated, ...others } = request.parameters ?? {};
  if (agregated === undefined) return [{ ...request, parameters: others }];
  if (agregated === 'true') return [{ ...request, parameters: others, sendsParametersAsList: true }];
  return createRequestForEachSet(parseJsonParameterSets(agregated), request);
}

function createRequestForEachSet(parameterSets: readonly Texts[], request: ActionRequest): readonly ActionRequest[] {
  return parameterSets.map((parameters, index) => ({
    ...request,
    parameters,
    sendsParametersAsList: true,
    // The sets come from the document, so they contain neither secrets nor the values of inputs.
    secretKeys: [],
    filledIn: {},
    // Many actions reload the page at their end, but only the last one needs to.
    anotherCallFollows: request.anotherCallFollows || index < parameterSets.length - 1,
  }));
}
