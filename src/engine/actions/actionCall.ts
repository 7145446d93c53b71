import { toPlainText } from '../../records/values';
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

/** An action on its way to the backend or to one of the app's own handlers. */
export interface ActionCall {
  readonly type: ActionType;
  /** An address of the backend, a route, or the name of something that the app does itself, like "action:logout". */
  readonly url: string;
  readonly parameters: Readonly<Record<string, string>>;
  /** For what the app does itself: what the page has gathered, and the shopper filled in. */
  readonly filledIn: Readonly<Record<string, string>>;
  /** The parameters that hold hidden text: masked wherever they are shown, and never stored. */
  readonly secretKeys: readonly string[];
  /** What the action is given itself. */
  readonly ownParameters: object;
  /** What the shopper has entered. */
  readonly userInput: NullableTexts;
  /** The entries of the states that it takes along. */
  readonly sentStates: object;
  /** The placeholder to show meanwhile; "" for none. */
  readonly skeleton: string;
  /** The answer is one part of the page. */
  readonly paginated: boolean;
  /** The answer is added at the end of the page. */
  readonly loadMore: boolean;
  readonly pageLoadingInteraction: boolean;
  /** Calls of one queue are sent one after the other, gathered where they can be. */
  readonly queue: string | undefined;
  /** What happens to the page's state and nodes when the call fails. */
  readonly reactions: readonly ExpressionBinding[];
  readonly partialUpdates: readonly NodeReplacement[];
  /** The id of the page that sends it, and its route; none for the app's own calls. */
  readonly page: string | undefined;
  readonly from: string | undefined;
  /** The dialog or tray that sends it; none for the page itself. */
  readonly layer: Layer | undefined;
  /** What it is for. All that this means for it, and for others, stands in the table of the roles. */
  readonly role: Role;
  /** The component that has set it off, and what that wants to hear of it. */
  readonly control: Control | undefined;
  readonly callbacks: ChangeCallbacks | undefined;
  /** What the shopper did that has set it off; none for what the page or the app does by itself. */
  readonly edit: Edit | undefined;
  /** What they did before, as far as it goes along. */
  readonly editsBefore: readonly Edit[];
  /** Its place in what happens on the page that sends it. */
  readonly roundTrip: RoundTrip | undefined;
  /** It is for a part of the page that loads by itself, and asks for that once more when there was no answer. */
  readonly retry: (() => void) | undefined;
  /** The page looks once more for what the shopper has looked for. Only what that shows counts. */
  readonly isRefetch: boolean;
  /** The same once more: what it is given itself is as it was, and beside that it takes along what the page holds now. */
  repeat(): ActionCall;
}

type CallableAction = Pick<ActionDefinition, 'type' | 'url'> &
  Partial<Pick<ActionDefinition, 'parameters' | 'queue' | 'reactionsFallback' | 'partialUpdatesFallback'>>;

/** What an action is given itself. */
type NullableTexts = Readonly<Record<string, string | null>>;

/**
 * Makes a call of an action. One to the backend carries all that the page has gathered, as it is now; what the app does
 * itself gets that apart from what it is given.
 */
export function createActionCall(
  action: CallableAction,
  ownParameters: NullableTexts,
  states: ContextDataStore,
  origin: Origin = 'press',
  requestValues = new RequestValues(),
): ActionCall {
  const { url = '' } = action;
  const callParameters = CallParameters.read(ownParameters, () => {});
  const sentStates = callParameters.fromContext.flatMap((id) => states.findOwnOrLatestState(id) ?? []);
  const entries = Object.assign({}, ...sentStates.map(visibleEntriesOf));
  const isAppAction = isAppActionUrl(url);
  if (!isAppAction) requestValues.addFromAction(entries);
  const pageValues = requestValues.toRecord();
  const givenValues = Object.entries({ ...ownParameters, ...entries }).filter(
    (entry): entry is [string, string] => entry[1] !== null && !Object.hasOwn(CallParameters.fields, entry[0]),
  );
  // A field may have the name of a parameter that the document gives this very action.
  const valuesFromDocument = givenValues.filter(([key, value]) => action.parameters?.[key] === value);
  const parameters = {
    ...Object.fromEntries(givenValues),
    ...(isAppAction ? {} : pageValues),
    ...Object.fromEntries(valuesFromDocument),
  };
  const filledIn = isAppAction ? pageValues : {};
  const secretKeys = requestValues.findSecretKeys({ ...filledIn, ...parameters });
  if (callParameters.sendContextData) {
    sentStates.push(...states.listStatesOfAllPages());
    parameters.contextData = JSON.stringify(states.listStatesOfAllPages().map(serializeState));
    if (secretKeys.length > 0) secretKeys.push('contextData');
  }
  const paginated = typeof ownParameters.index === 'string' && !isAppAction;
  const pageLoadingInteraction = callParameters.pageLoadingInteraction || parameters.page_load_interaction === 'true';
  const type = action.type === 'search' ? (url.startsWith('/') ? 'navigation' : 'get') : action.type;
  const role = determineRole({ type, url }, ownParameters, origin);
  return {
    type,
    url,
    parameters,
    filledIn,
    secretKeys,
    ownParameters,
    userInput: requestValues.userInput,
    sentStates: { ...entries, contextData: parameters.contextData },
    skeleton: callParameters.skeleton,
    paginated,
    loadMore: callParameters.loadMore,
    pageLoadingInteraction,
    queue: action.queue || undefined,
    reactions: action.reactionsFallback ?? [],
    partialUpdates: action.partialUpdatesFallback ?? [],
    page: undefined,
    from: undefined,
    layer: undefined,
    // The parts of a page come each by itself, whoever has asked for them.
    role: role === 'search' && (paginated || pageLoadingInteraction) ? 'part' : role,
    control: undefined,
    callbacks: undefined,
    edit: undefined,
    editsBefore: [...sentStates, requestValues].flatMap(({ edits }) => edits),
    roundTrip: undefined,
    retry: undefined,
    isRefetch: false,
    repeat() {
      requestValues.clearActionValuesOfInputs();
      const now = createActionCall(action, ownParameters, states, origin, requestValues);
      const kept = Object.entries(this.parameters).filter(
        ([key]) => Object.hasOwn(ownParameters, key) || commonNames.has(key),
      );
      const parameters = { ...this.parameters, ...now.parameters, ...Object.fromEntries(kept) };
      return { ...this, parameters, filledIn: now.filledIn, secretKeys: [...this.secretKeys, ...now.secretKeys] };
    },
  };
}

/** Makes a call of the short form in which answers and the app's own code name actions. */
export function createActionCallFromItem(
  { action, type, parameters }: ActionItem,
  states: ContextDataStore,
  origin?: Origin,
): ActionCall {
  const knownType = actionTypes.find((name) => name === type) ?? 'get';
  return createActionCall({ type: knownType, url: action }, parameters, states, origin);
}

/** A state's entries join what is sent, except the hidden ones. */
function visibleEntriesOf(state: ContextState): Readonly<Record<string, string>> {
  const entries = [...state.values()].filter(([path]) => !path.includes('hidden'));
  return Object.fromEntries(entries.map(([path, value]) => [path, toPlainText(value)]));
}

function serializeState(state: ContextState): object {
  return { id: state.id, contextData: [...state.values()].map(([path, value]) => ({ path, value })) };
}
