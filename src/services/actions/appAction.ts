import { CompanionParameters } from '../../engine/actions/callParameters';
import { parameter } from '../../engine/actions/parameters';
import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { omitSecrets } from '../../network/parameters';
import { mapOf, readNestedAndReportOrThrow, text } from '../../records/codecs';
import { type Fields, type RecordOf, type RecordType, record } from '../../records/record';
import type { AppServices } from '../appServices';
import type { ActionHandler, ActionRequest } from './actionHandler';
import { splitByParameterSets } from './mergeCalls';

/** An action that the app itself carries out, such as "action:logout". */
export interface AppAction {
  readonly parameterRecord: RecordType<Fields>;
  readonly run: ActionHandler;
}

type RunWithOneSet<F extends Fields> = (
  parameters: RecordOf<RecordType<F>>,
  app: AppServices,
  request: ActionRequest,
) => Promise<ActionResult | undefined>;

/**
 * Creates an app action. `fields` declares its parameters, and `runWithOneSet` receives their values, without secrets.
 * If a required parameter is missing, an error is reported and `runWithOneSet` isn't called. With `receivesForm`, the
 * values of the page's inputs are passed as parameters, too.
 */
export function appAction<F extends Fields>(
  fields: F,
  runWithOneSet: RunWithOneSet<F>,
  { receivesForm = false } = {},
): AppAction {
  const parameterRecord = record('', fields);
  const run: ActionHandler = async (request, app) => {
    let result: ActionResult | undefined;
    for (const requestWithOneSet of splitByParameterSets(request)) {
      const complete = receivesForm ? addInputsToParameters(requestWithOneSet) : requestWithOneSet;
      const values = collectParameters(complete, fields);
      // Undefined if a required parameter is missing.
      const parameters = readNestedAndReportOrThrow(parameterRecord, values, request.url ?? '', app.report);
      result = parameters ? await runWithOneSet(parameters, app, complete) : emptyResult;
    }
    // Return only the result of the last run. The earlier runs never reload the page, so the caller doesn't need their
    // results.
    return result;
  };
  return { parameterRecord, run };
}

/** Adds the values of the page's inputs. A parameter of the action itself replaces an input of the same name. */
function addInputsToParameters(request: ActionRequest): ActionRequest {
  return { ...request, parameters: { ...request.filledIn, ...request.parameters } };
}

/**
 * The type of a field with the name "*". This field receives all parameters of the action that have no field of their
 * own.
 */
export const otherParameters = () => mapOf(text)({});

/** Parameters of actions that end with a request or with a reload of the page. */
export const followingRequest = {
  /** The URL to which the action sends a request when it has finished. Without a URL, the action reloads the page. */
  url: parameter.text(),
  /** The method of the request to `url`: "get", "post", "put", "patch" or "delete". */
  type: parameter.text('get'),
  /** All other parameters are sent with the request. */
  '*': otherParameters(),
};

/**
 * Returns the parameters of an action without secrets. If the action has the field "*", this field contains all
 * parameters that the action doesn't declare.
 */
function collectParameters(request: ActionRequest, fields: Fields): object {
  const parameters = omitSecrets(request);
  if (!('*' in fields)) return parameters;
  const isKnown = (key: string) => key in fields || key in CompanionParameters.fields;
  return { ...parameters, '*': Object.fromEntries(Object.entries(parameters).filter(([key]) => !isKnown(key))) };
}
