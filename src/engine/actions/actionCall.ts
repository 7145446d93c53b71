import type { RecordOf } from '../../records/record';
import { formatWithoutQuotes } from '../../records/values';
import type { Layer } from '../overlays/layer';
import type { ContextDataStore } from '../state/contextDataStore';
import type { ContextState } from '../state/contextState';
import type { Edit, RoundTrip } from '../state/timeline';
import type { ChangeCallbacks, Control } from './actionEvent';
import { CallParameters } from './callParameters';
import {
  type ActionDefinition,
  type ActionType,
  actionTypes,
  type ExpressionBinding,
  type NodeReplacement,
} from './records';
import { commonNames, RequestValues } from './requestValues';
import type { ActionItem } from './response';
import { determineRole, isAppActionUrl, type Origin, type Role } from './roles';

/** A request to the backend, or an action that the app runs itself. */
export interface ActionCall {
  readonly type: ActionType;
  /** The URL of a request, the route of a page, or the name of an app action, such as "action:logout". */
  readonly url: string;
  readonly parameters: Readonly<Record<string, string>>;
  /**
   * The values collected from the page, for an action that the app runs itself. Empty for requests to the backend,
   * because their `parameters` already contain these values.
   */
  readonly filledIn: Readonly<Record<string, string>>;
  /**
   * The names of parameters with secret values, such as passwords. The app masks these values wherever it shows them,
   * and never stores them.
   */
  readonly secretKeys: readonly string[];
  /** The parameters of the action itself, without the values that the page adds. */
  readonly ownParameters: object;
  /** What the shopper has typed and chosen on the page. */
  readonly userInput: NullableTexts;
  /** The entries of the page's states that are sent with the call. */
  readonly sentStates: object;
  /** The name of the placeholder to show until the response arrives, or "" for none. */
  readonly skeleton: string;
  /** Whether the response replaces only a part of the page. */
  readonly paginated: boolean;
  /** Whether the response is added at the end of the page. */
  readonly loadMore: boolean;
  readonly pageLoadingInteraction: boolean;
  /**
   * The name of the call's queue. Calls in one queue are sent one after the other, or together if they have the same
   * URL.
   */
  readonly queue: string | undefined;
  /** Changes to the page's state that are made if the call fails. */
  readonly reactionsOnFailure: readonly ExpressionBinding[];
  /** New nodes that replace nodes on the page if the call fails. */
  readonly replacementsOnFailure: readonly NodeReplacement[];
  /** The id of the page that makes the call. Undefined if the app makes the call without a page. */
  readonly page?: string | undefined;
  /** The path of the page that makes the call. */
  readonly from?: string | undefined;
  /** The dialog or tray from which the call is made. Undefined for the page itself. */
  readonly layer?: Layer | undefined;
  /** The purpose of the call. The table in `roles.ts` defines what a call with this role waits for. */
  readonly role: Role;
  /** The component that has made the call. */
  readonly control?: Control | undefined;
  readonly callbacks?: ChangeCallbacks | undefined;
  /**
   * The tap or other input with which the shopper caused the call. Undefined if the page or the app makes the call
   * automatically.
   */
  readonly edit?: Edit | undefined;
  /** The shopper's earlier edits whose values are sent with this call. */
  readonly editsBefore: readonly Edit[];
  /**
   * The times at which the call was created, sent and answered. Undefined until a page has put the call into the queue.
   */
  readonly roundTrip?: RoundTrip | undefined;
  /**
   * Requests a missing part of the page again. Only set for parts that the page loads automatically, in a separate
   * request.
   */
  readonly retry?: (() => void) | undefined;
  /**
   * Whether this call is an automatic repetition of a search. The nodes in its response are shown, but a message such
   * as "12 products found" is not.
   */
  readonly isRefetch?: boolean;
  /**
   * Creates a new call for the same action. The action's own parameters stay the same, and the values of the page are
   * read again.
   */
  repeat(): ActionCall;
}

type CallableAction = Pick<ActionDefinition, 'type' | 'url'> &
  Partial<Pick<ActionDefinition, 'parameters' | 'queue' | 'reactionsFallback' | 'partialUpdatesFallback'>>;

type NullableTexts = Readonly<Record<string, string | null>>;

/**
 * Creates the call for an action. The call includes the values collected from the page: in `parameters` if the action
 * sends a request, or in `filledIn` if the app runs the action itself.
 *
 * If the action also sends entries of the page's states, these entries are added to `requestValues`, so that later
 * requests of the page send them, too.
 */
export function createCallAndExtendLaterRequests(
  action: CallableAction,
  ownParameters: NullableTexts,
  states: ContextDataStore,
  origin: Origin = 'press',
  requestValues = new RequestValues(),
): ActionCall {
  const { url = '' } = action;
  const type = action.type === 'search' ? determineTypeOfSearch(url) : action.type;
  // The empty function ignores errors: an invalid parameter counts as missing.
  const callParameters = CallParameters.read(ownParameters, () => {});
  const stateValues = readStates(callParameters, states);
  // `collectValues` reads the entries from `requestValues`, so they must be added first.
  if (!isAppActionUrl(url)) requestValues.addFromAction(stateValues.entries);
  const values = collectValues(action, ownParameters, stateValues, requestValues);
  const paginated = typeof ownParameters.index === 'string' && !isAppActionUrl(url);
  const pageLoadingInteraction =
    callParameters.pageLoadingInteraction || values.parameters.page_load_interaction === 'true';
  const role = determineRole({ type, url }, ownParameters, origin);
  // Each part of a page loads with its own request. A new search cancels the search before it, but a request for a part
  // must not cancel the requests for other parts.
  const isPart = role === 'search' && (paginated || pageLoadingInteraction);
  return {
    ...values,
    type,
    url,
    ownParameters,
    userInput: requestValues.userInput,
    skeleton: callParameters.skeleton,
    paginated,
    loadMore: callParameters.loadMore,
    pageLoadingInteraction,
    queue: action.queue || undefined,
    reactionsOnFailure: action.reactionsFallback ?? [],
    replacementsOnFailure: action.partialUpdatesFallback ?? [],
    role: isPart ? 'part' : role,
    repeat() {
      requestValues.clearActionValuesThatReplaceInputs();
      return withCurrentValues(
        this,
        createCallAndExtendLaterRequests(action, ownParameters, states, origin, requestValues),
      );
    },
  };
}

/**
 * Returns "navigation" if the URL of a search is the route of a page, such as "/results". Otherwise, the search
 * requests its results from the URL with a "get".
 */
function determineTypeOfSearch(url: string): ActionType {
  return url.startsWith('/') ? 'navigation' : 'get';
}

/**
 * Returns a copy of `call` with the page's current values, which are taken from `newCall`. The action's own values stay
 * as they are in `call`.
 */
function withCurrentValues(call: ActionCall, newCall: ActionCall): ActionCall {
  // Every control uses the same parameter names, such as "value". In `newCall`, a parameter with such a name may belong
  // to another control, so the one from `call` is kept.
  const isOwnValue = (name: string) => Object.hasOwn(call.ownParameters, name) || commonNames.has(name);
  const pageValues = Object.entries(newCall.parameters).filter(([name]) => !isOwnValue(name));
  return {
    ...call,
    parameters: { ...call.parameters, ...Object.fromEntries(pageValues) },
    filledIn: newCall.filledIn,
    secretKeys: [...call.secretKeys, ...newCall.secretKeys],
  };
}

type SentValues = Pick<ActionCall, 'parameters' | 'filledIn' | 'secretKeys' | 'sentStates' | 'editsBefore'>;

/**
 * Collects the values for a call: from the action itself, from the page's controls, and from the states that the action
 * lists in `fromContext`.
 */
function collectValues(
  action: CallableAction,
  ownParameters: NullableTexts,
  { entries, contextData, edits }: StateValues,
  requestValues: RequestValues,
): SentValues {
  const isAppAction = isAppActionUrl(action.url ?? '');
  const pageValues = requestValues.toRecord();
  // An app action gets the values of the page in `filledIn`, separately from its own parameters.
  const filledIn = isAppAction ? pageValues : {};
  const parameters = combineParameters(action, { ...ownParameters, ...entries }, isAppAction ? {} : pageValues);
  const secretKeys = requestValues.findKeysWithSecretValues({ ...filledIn, ...parameters });
  return {
    parameters: { ...parameters, ...contextData },
    filledIn,
    // `contextData` contains all states of the page. If the page has secrets, its states may contain them as well.
    secretKeys: secretKeys.length > 0 ? [...secretKeys, ...Object.keys(contextData)] : [],
    sentStates: { ...entries, ...contextData },
    editsBefore: [...edits, ...requestValues.editsBehindInputValues],
  };
}

/** The values of the page's states that are sent with a call. */
interface StateValues {
  /**
   * The action names some states in its parameter `fromContext`. These are the entries of those states. Each entry is
   * sent as a separate parameter.
   */
  readonly entries: Readonly<Record<string, string>>;
  /**
   * All states of the page as JSON, in the single parameter `contextData`. Empty unless the action sets
   * `sendContextData`.
   */
  readonly contextData: Readonly<Record<string, string>>;
  /** The shopper's edits that set the state values sent with the action. */
  readonly edits: readonly Edit[];
}

/**
 * Reads the states to send with an action: the states listed in `fromContext` and, if `sendContextData` is set, also
 * all states of the page as JSON.
 */
function readStates(
  { fromContext, sendContextData }: RecordOf<typeof CallParameters>,
  states: ContextDataStore,
): StateValues {
  const namedStates = fromContext.flatMap((id) => states.findOrCreateDeclaredState(id) ?? []);
  const allStates = sendContextData ? states.listStatesCreatingMissing() : [];
  return {
    entries: Object.assign({}, ...namedStates.map(visibleEntriesOf)),
    contextData: sendContextData ? { contextData: JSON.stringify(allStates.map(serializeState)) } : {},
    edits: [...namedStates, ...allStates].flatMap(({ editsBehindCurrentValues }) => editsBehindCurrentValues),
  };
}

/** Returns the parameters to send. Parameters that only tell the app what to do, such as `skeleton`, are left out. */
function combineParameters(
  action: CallableAction,
  givenValues: NullableTexts,
  pageValues: Readonly<Record<string, string>>,
): Record<string, string> {
  const sentValues = Object.entries(givenValues).filter(
    (entry): entry is [string, string] => entry[1] !== null && !Object.hasOwn(CallParameters.fields, entry[0]),
  );
  // If the document gives this action a parameter, and a form field has the same name, the parameter of the document is
  // sent.
  const valuesFromDocument = sentValues.filter(([key, value]) => action.parameters?.[key] === value);
  return { ...Object.fromEntries(sentValues), ...pageValues, ...Object.fromEntries(valuesFromDocument) };
}

/** Creates a call from an `ActionItem`, the short form of an action that responses and the app itself use. */
export function createActionCallFromItem(
  { action, type, parameters }: ActionItem,
  states: ContextDataStore,
  origin?: Origin,
): ActionCall {
  const knownType = actionTypes.find((name) => name === type) ?? 'get';
  return createCallAndExtendLaterRequests({ type: knownType, url: action }, parameters, states, origin);
}

/** Returns the entries of a state as texts, except those with "hidden" in their name. */
function visibleEntriesOf(state: ContextState): Readonly<Record<string, string>> {
  const entries = [...state.values()].filter(([path]) => !path.includes('hidden'));
  return Object.fromEntries(entries.map(([path, value]) => [path, formatWithoutQuotes(value)]));
}

function serializeState(state: ContextState): object {
  return { id: state.id, contextData: [...state.values()].map(([path, value]) => ({ path, value })) };
}
