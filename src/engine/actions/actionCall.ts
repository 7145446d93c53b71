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
   * The values collected from the page. Only filled for app actions: for requests to the backend, `parameters` already
   * contains these values.
   */
  readonly filledIn: Readonly<Record<string, string>>;
  /** The names of parameters with secret values, which are masked wherever they are shown, and never stored. */
  readonly secretKeys: readonly string[];
  /** The parameters of the action itself, without those that the page adds. */
  readonly ownParameters: object;
  /** What the shopper has typed and chosen on the page. */
  readonly userInput: NullableTexts;
  /** The entries of states that are sent with the call. */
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
  /** How the page's state changes if the call fails. */
  readonly reactionsOnFailure: readonly ExpressionBinding[];
  /** The nodes that are replaced if the call fails. */
  readonly replacementsOnFailure: readonly NodeReplacement[];
  /** The id of the page that makes the call. Undefined for calls of the app itself. */
  readonly page?: string | undefined;
  /** The path of the page that makes the call. */
  readonly from?: string | undefined;
  /** The dialog or tray from which the call is made. Undefined for the page itself. */
  readonly layer?: Layer | undefined;
  /** What the call is for. The table in `roles.ts` defines what each role waits for, and what happens on a failure. */
  readonly role: Role;
  /** The component that has made the call. */
  readonly control?: Control | undefined;
  readonly callbacks?: ChangeCallbacks | undefined;
  /** What the shopper did to cause the call. Undefined for calls that the page or the app makes by itself. */
  readonly edit?: Edit | undefined;
  /** Earlier edits whose values are sent with this call. */
  readonly editsBefore: readonly Edit[];
  /** When the call is sent and answered. Undefined until a page has put the call into the queue. */
  readonly roundTrip?: RoundTrip | undefined;
  /** Loads a missing part of the page again. Only set for parts that load by themselves. */
  readonly retry?: (() => void) | undefined;
  /**
   * Whether this call is a search that the page repeats automatically. Only the nodes in its response are used.
   * Messages and other effects are ignored.
   */
  readonly isRefetch?: boolean;
  /** Creates the same call again, with the action's own parameters as before and the current values of the page. */
  repeat(): ActionCall;
}

type CallableAction = Pick<ActionDefinition, 'type' | 'url'> &
  Partial<Pick<ActionDefinition, 'parameters' | 'queue' | 'reactionsFallback' | 'partialUpdatesFallback'>>;

type NullableTexts = Readonly<Record<string, string | null>>;

/**
 * Creates the call for an action. If the action sends a request, the values that the page has collected are added to
 * its parameters. If the app runs the action itself, it gets these values separately, in `filledIn`.
 *
 * An action can send entries of the page's states. These entries are also added to `requestValues`, so that later
 * requests of the page include them.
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
  // An invalid parameter counts as missing.
  const callParameters = CallParameters.read(ownParameters, () => {});
  const stateValues = readStates(callParameters, states);
  // `collectValues` reads these entries, too, so they must be added first.
  if (!isAppActionUrl(url)) requestValues.addFromAction(stateValues.entries);
  const values = collectValues(action, ownParameters, stateValues, requestValues);
  const paginated = typeof ownParameters.index === 'string' && !isAppActionUrl(url);
  const pageLoadingInteraction =
    callParameters.pageLoadingInteraction || values.parameters.page_load_interaction === 'true';
  const role = determineRole({ type, url }, ownParameters, origin);
  // The parts of a page load independently. Unlike a newer search, a newer part doesn't cancel the earlier ones.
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

/** A search opens a page if its URL is a route, and otherwise requests the results. */
function determineTypeOfSearch(url: string): ActionType {
  return url.startsWith('/') ? 'navigation' : 'get';
}

/**
 * Returns a copy of `call` with the page's current values, which are taken from `newCall`. The action's own values stay
 * the same.
 */
function withCurrentValues(call: ActionCall, newCall: ActionCall): ActionCall {
  // All controls send their value under the same names, such as "value". In the new call, such a parameter may come
  // from another control, so the parameter of the old call is kept.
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
 * Collects the values for a call. They come from the action itself, from the page's controls, and from the states that
 * the action names.
 */
function collectValues(
  action: CallableAction,
  ownParameters: NullableTexts,
  { entries, contextData, edits }: StateValues,
  requestValues: RequestValues,
): SentValues {
  const isAppAction = isAppActionUrl(action.url ?? '');
  const pageValues = requestValues.toRecord();
  // An app action gets the values of the page separately from its own parameters.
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
   * The entries of the states that the parameter `fromContext` lists by their ids. Each entry is sent as a separate
   * parameter.
   */
  readonly entries: Readonly<Record<string, string>>;
  /** All states as JSON, in the single parameter `contextData`. Empty unless `sendContextData` is set. */
  readonly contextData: Readonly<Record<string, string>>;
  /** The shopper's edits that have set the values of these states. */
  readonly edits: readonly Edit[];
}

/**
 * Reads the states to send with an action: the states that `fromContext` lists and, if `sendContextData` is set, also
 * all states as JSON.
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

/** Returns the parameters to send, without those that only tell the app what to do. */
function combineParameters(
  action: CallableAction,
  givenValues: NullableTexts,
  pageValues: Readonly<Record<string, string>>,
): Record<string, string> {
  const sentValues = Object.entries(givenValues).filter(
    (entry): entry is [string, string] => entry[1] !== null && !Object.hasOwn(CallParameters.fields, entry[0]),
  );
  // A parameter that the document sets for this action wins over a field with the same name.
  const valuesFromDocument = sentValues.filter(([key, value]) => action.parameters?.[key] === value);
  return { ...Object.fromEntries(sentValues), ...pageValues, ...Object.fromEntries(valuesFromDocument) };
}

/**
 * Creates a call from an `ActionItem`. This is the short form of an action, used in responses and by the app itself.
 */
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
