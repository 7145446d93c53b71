import type { ActionExamples, Examples } from '../sample-backend/nodes';
import { developerActions } from '../src/developer/actions';
import { developerTools } from '../src/developer/tools';
import {
  OpeningParameters,
  RequestParameters,
  ScrollParameters,
  SearchParameters,
} from '../src/engine/actions/callParameters';
import { record } from '../src/records/record';
import { actionNames, findAction } from '../src/services/actions/handlers';
import { aboutTable } from './comments';

interface ToldAction {
  readonly table: object;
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

const types: Readonly<Record<string, Omit<ToldAction, 'examples'>>> = {
  'type:get': {
    about:
      'Asks the backend at an address, to which the action’s parameters are added, and all that the shopper has filled in on the page but hidden text. A path is read against the address that the page came from.',
    table: RequestParameters,
  },
  'type:post': {
    about:
      'Asks the backend to change something. It gets the same as with "get", but as a form and with hidden text. It is asked once, whatever comes of it.',
    otherNames: ['put', 'patch', 'delete'],
    table: RequestParameters,
  },
  'type:navigation': {
    about:
      'Opens a page by its route: "/product?id=cola". Any other address opens outside the app. An action without a type is one of these.',
    table: OpeningParameters,
  },
  'type:search': {
    about:
      'Opens a page by its route once the shopper has typed enough, or asks the backend at a whole address: "https://...". A page that opens takes the keyboard away. To show results while somebody types, let the field ask with "get", and answer with "partialUpdates".',
    table: SearchParameters,
  },
  'type:internal': {
    about: 'Changes the state and the nodes of the page, and sends nothing.',
    table: record('InternalParameters', {}),
  },
  'type:scrollTo': { about: 'Scrolls the page.', table: ScrollParameters },
  'type:productProvider': { about: 'Asks the backend as "get" does.', table: RequestParameters },
};

const developers = developerActions(developerTools());

/** Actions by the names that documents give as "type", and those of the app by what they give as "url". */
export const names: readonly string[] = [
  ...Object.keys(types),
  ...actionNames,
  ...Object.keys(developers).filter((name) => name.startsWith('action:')),
];

export async function findToldAction(name: string): Promise<ToldAction | undefined> {
  const own = { examples: examples[name] ?? {} };
  const type = types[name];
  if (type) return { ...type, ...own };
  const action = developers[name] ?? (await findAction(name));
  return action && { ...action, ...own, about: aboutTable(name), table: { ...action.table, name } };
}
