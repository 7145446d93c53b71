import type { ActionCall } from '../../engine/actions/actionCall';
import { RequestParameters } from '../../engine/actions/callParameters';
import { methodHasBody } from '../../network/network';
import { omitSecrets, parseParameterSets } from '../../network/parameters';
import { isTrue } from '../../platform/settings';
import type { ActionRequest } from './actionHandler';
import { omitAppParameters } from './loadPage';

/*
 * Actions that have waited in a queue together go to the backend as one: it expects a list of their parameters under
 * "agregated", as it spells it. Documents, too, may give an action of the app such a list.
 */

/** One call to the backend for all of these. */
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

/** One request for each set of parameters. What loads the page again does so after the last. */
export function splitRequest(request: ActionRequest): readonly ActionRequest[] {
  const { agregated, ...own } = request.parameters ?? {};
  if (agregated === undefined) return [{ ...request, parameters: own }];
  // One set, which the backend expects in a list all the same.
  if (agregated === 'true') return [{ ...request, parameters: own, inList: true }];
  return parseParameterSets(agregated).map((parameters, index, sets) => ({
    ...request,
    parameters,
    // They stand in the document.
    secretKeys: [],
    filledIn: {},
    inList: true,
    isFollowed: request.isFollowed || index < sets.length - 1,
  }));
}
