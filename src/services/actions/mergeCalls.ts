import type { ActionCall } from '../../engine/actions/actionCall';
import { RequestParameters } from '../../engine/actions/callParameters';
import { methodHasBody } from '../../network/network';
import { omitSecrets, parseParameterSets } from '../../network/parameters';
import { isTrue } from '../../platform/settings';
import type { ActionRequest } from './actionHandler';
import { omitAppParameters } from './loadPage';

/*
 * Calls that have waited in a queue together are sent to the backend as one request. The parameter "agregated" (the
 * backend's spelling) contains the list of their parameters. Documents can also pass such a list to an app action.
 */

/** Merges several calls into one call to the backend. */
export function mergeCalls(calls: readonly ActionCall[]): ActionCall {
  const isHidden = calls.every(({ type }) => methodHasBody(type));
  const sets = calls.map((call) => omitAppParameters(isHidden ? call.parameters : omitSecrets(call)));
  const agregated = JSON.stringify(sets);
  const steering = Object.keys(RequestParameters.fields).filter((key) =>
    calls.some((call) => isTrue(call.parameters[key])),
  );
  return {
    ...(calls.at(-1) as ActionCall),
    parameters: { agregated, ...Object.fromEntries(steering.map((key) => [key, 'true'])) },
    secretKeys: isHidden ? calls.flatMap(({ secretKeys }) => secretKeys) : [],
  };
}

/** Splits a request into one request for each set of parameters. Only the last one reloads the page. */
export function splitRequest(request: ActionRequest): readonly ActionRequest[] {
  const { agregated, ...own } = request.parameters ?? {};
  if (agregated === undefined) return [{ ...request, parameters: own }];
  // This is a single set of parameters, but the backend expects it in a list.
  if (agregated === 'true') return [{ ...request, parameters: own, inList: true }];
  return parseParameterSets(agregated).map((parameters, index, sets) => ({
    ...request,
    parameters,
    // These parameters come from the document, so they contain no secrets.
    secretKeys: [],
    filledIn: {},
    inList: true,
    isFollowed: request.isFollowed || index < sets.length - 1,
  }));
}
