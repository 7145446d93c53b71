import type { ActionExamples, Examples } from '../sample-backend/nodes';
import { createDeveloperActions } from '../src/developer/actions';
import { createDeveloperTools } from '../src/developer/developerTools';
import {
  OpeningParameters,
  RequestParameters,
  ScrollParameters,
  SearchParameters,
} from '../src/engine/actions/callParameters';
import { record } from '../src/records/record';
import { actionNames, findAction } from '../src/services/actions/actionHandlers';
import { findRecordDescription } from './comments';
import type { AnyRecord } from './tables';

interface ActionDescription {
  readonly parameterRecord: AnyRecord;
  readonly takesForm?: boolean;
  readonly about?: string | undefined;
  readonly examples: Examples;
  readonly otherNames?: readonly string[];
}

const files = import.meta.glob<ActionExamples>('../src/services/appActions/examples/*.ts', {
  import: 'examples',
  eager: true,
});
const examples: ActionExamples = Object.assign({}, ...Object.values(files));

const actionTypes: Readonly<Record<string, Omit<ActionDescription, 'examples'>>> = {
  'type:get': {
    about:
      'Sends a GET request to the backend. The URL contains the parameters of the action and everything that the shopper has filled in on the page, except passwords. If the "url" of the action is a path, the request goes to the host from which the page was loaded.',
    parameterRecord: RequestParameters,
  },
  'type:post': {
    about:
      'Sends a POST request to the backend, to change something. The request contains the parameters of the action and everything that the shopper has filled in on the page, also passwords, as form data. The app doesn’t repeat the request by itself.',
    otherNames: ['put', 'patch', 'delete'],
    parameterRecord: RequestParameters,
  },
  'type:navigation': {
    about:
      'Opens a page by its route, such as "/product?id=cola". Any other URL opens outside the app. An action without a type is a "navigation", too.',
    parameterRecord: OpeningParameters,
  },
  'type:search': {
    about:
      'Searches for the text in a search field. Opens a results page if the "url" is a route, or sends a GET request if the "url" begins with "https://". Nothing happens until the shopper has typed at least three characters, or as many as "minCharToSearch" says. When a page opens, the keyboard closes. So to show results while the shopper is typing, use the type "get" instead, and respond with "partialUpdates".',
    parameterRecord: SearchParameters,
  },
  'type:internal': {
    about: 'Changes the state and the nodes of the page. No request is sent.',
    parameterRecord: record('InternalParameters', {}),
  },
  'type:scrollTo': { about: 'Scrolls the page to a node.', parameterRecord: ScrollParameters },
  'type:productProvider': { about: 'Sends a GET request, like "get".', parameterRecord: RequestParameters },
};

const developerToolActions = createDeveloperActions(createDeveloperTools());

/**
 * The names of all actions that the manual describes. A name such as "type:get" describes actions whose "type" is
 * "get". All other names are the "url" of an action.
 */
export const documentedActionNames: readonly string[] = [
  ...Object.keys(actionTypes),
  ...actionNames,
  ...Object.keys(developerToolActions).filter((name) => name.startsWith('action:')),
];

/** Describes an action for the manual. `name` is one of `documentedActionNames`. */
export async function findActionDescription(name: string): Promise<ActionDescription | undefined> {
  const ownExamples = examples[name] ?? {};
  // The manual takes the descriptions of most actions from the comments on their handlers. Types of actions, such as
  // "type:get", have no handler, so their descriptions are in this file.
  const type = actionTypes[name];
  if (type) return { ...type, examples: ownExamples };
  // `findAction` doesn't find the actions of the developer tools, because builds for shoppers don't contain them.
  const action = developerToolActions[name] ?? (await findAction(name));
  if (!action) return undefined;
  // Descriptions are looked up by the name of a record, so the record with the parameters gets the name of its action.
  const parameterRecord = { ...action.parameterRecord, name };
  return { ...action, examples: ownExamples, about: findRecordDescription(name), parameterRecord };
}
