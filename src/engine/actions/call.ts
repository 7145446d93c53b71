import { plainText } from '../../records/values';
import type { ContextDataStore } from '../state/contextData';
import type { ContextState } from '../state/contextState';
import type { OnCall } from './event';
import { InputValues } from './inputValues';
import {
  type ActionDefinition,
  type ActionType,
  actionTypes,
  type ExpressionBinding,
  type NodeReplacement,
} from './records';
import type { ActionItem } from './response';

/** An action on its way to the backend or to one of the app's own handlers. */
export interface ActionCall {
  readonly type: ActionType;
  /** An address of the backend, a route, or the name of something that the app does itself, like "action:logout". */
  readonly url: string;
  readonly parameters: Readonly<Record<string, string>>;
  /** The parameters that hold hidden text: masked wherever they are shown, and never stored. */
  readonly secretKeys: readonly string[];
  /** The placeholder to show meanwhile; "" for none. */
  readonly skeleton: string;
  /** The answer is one part of the page, the one with this index. */
  readonly paginated: boolean;
  readonly index: number | undefined;
  /** The answer is added at the end of the page. */
  readonly loadMore: boolean;
  readonly isDebug: boolean;
  readonly pageLoadingInteraction: boolean;
  /** Calls of one queue are sent one after the other, gathered where they can be. */
  readonly queue: string | undefined;
  /** What happens to the page's state and nodes when the call fails. */
  readonly reactions: readonly ExpressionBinding[];
  readonly partialUpdates: readonly NodeReplacement[];
  /** The id of the page that sends it; none for the app's own calls. */
  readonly page: string | undefined;
  /** Nobody has asked for it and waits for its answer: a polling, or a step in the life of a page. */
  readonly inBackground: boolean;
  /** It reports what the shopper has set. Whatever is asked for after it waits for its answer. */
  readonly onCall: OnCall | undefined;
}

type Source = Pick<ActionDefinition, 'type' | 'url'> &
  Partial<Pick<ActionDefinition, 'queue' | 'reactionsFallback' | 'partialUpdatesFallback'>>;

/** Parameters that tell the app how to treat one call. They count for that call only. */
const steeringKeys = [
  'index',
  'skeleton',
  'isDebug',
  'loadMore',
  'pageLoadingInteraction',
  'fromContext',
  'sendContextData',
] as const;

/** What an action wants done around its call. It goes out with that call, but not with every later one of the page. */
const companionKeys = [
  'analyticsData',
  'analyticsDataSuccess',
  'analyticsDataFail',
  'openPageSuccess',
  'openPageFail',
  'openPageFinish',
  'replaceRoute',
  'routeToReplace',
  'clearStack',
  'introAnimation',
  'deeplink',
  'forceUpdate',
  'silentLogout',
  'page_load_interaction',
];

/** Makes a call of an action. It carries a copy of the values as they are now. */
export function actionCall(action: Source, values: InputValues, states: ContextDataStore): ActionCall {
  const { url = '' } = action;
  const steering = takeSteering(values);
  for (const id of steering.fromContext?.split(',') ?? []) addEntries(values, states.find(id));
  const parameters = values.toRecord();
  for (const key of companionKeys) values.take(key);
  const secretKeys = Object.keys(parameters).filter((key) => values.isSecret(key));
  if (steering.sendContextData === 'true') {
    parameters.contextData = JSON.stringify(states.all().map(contextDocument));
    if (secretKeys.length > 0) secretKeys.push('contextData');
  }
  return {
    type: action.type === 'search' ? (url.startsWith('/') ? 'navigation' : 'get') : action.type,
    url,
    parameters,
    secretKeys,
    skeleton: steering.skeleton ?? '',
    paginated: steering.index !== undefined && !url.startsWith('action:'),
    index: /^-?\d+$/.test(steering.index ?? '') ? Number(steering.index) : undefined,
    loadMore: steering.loadMore === 'true',
    isDebug: steering.isDebug === 'true',
    pageLoadingInteraction: [steering.pageLoadingInteraction, parameters.page_load_interaction].includes('true'),
    queue: action.queue || undefined,
    reactions: action.reactionsFallback ?? [],
    partialUpdates: action.partialUpdatesFallback ?? [],
    page: undefined,
    inBackground: false,
    onCall: undefined,
  };
}

/** Makes a call of the short form in which answers and the app's own code name actions. */
export function itemCall({ action, type, parameters }: ActionItem, states: ContextDataStore): ActionCall {
  const known = actionTypes.find((name) => name === type) ?? 'get';
  return actionCall({ type: known, url: action }, new InputValues(parameters), states);
}

/**
 * Whether a parameter tells the app what to do, instead of telling the backend what is asked for. "geo:lat" and
 * "user:city" stand for what only the phone knows.
 */
export function steers(key: string): boolean {
  return companionKeys.includes(key) || key === 'agregated' || /^(geo|user|url_user|galvor):/i.test(key);
}

/** At the backend. */
export function changesSomething({ type }: ActionCall): boolean {
  return type === 'post' || type === 'put' || type === 'patch' || type === 'delete';
}

/** The app does it itself; it has no address. */
export function isInternal(url: string): boolean {
  return url.startsWith('action:') || url.startsWith('Galvor:');
}

/** Takes what only the next call is to have, so that another one which goes out before it doesn't get it. */
export function takeOwn(values: InputValues): Readonly<Record<string, string>> {
  const own = [...steeringKeys, ...companionKeys].map((key) => [key, values.take(key)] as const);
  return Object.fromEntries(own.filter((entry): entry is [(typeof entry)[0], string] => entry[1] !== undefined));
}

function takeSteering(values: InputValues) {
  const taken = steeringKeys.map((key) => [key, values.take(key)]);
  return Object.fromEntries(taken) as Record<(typeof steeringKeys)[number], string | undefined>;
}

/** A state's entries join the page's values, except the hidden ones. */
function addEntries(values: InputValues, state: ContextState | undefined): void {
  for (const [path, value] of state?.values() ?? []) {
    const steers = steeringKeys.some((key) => key === path);
    if (!steers && !path.includes('hidden')) values.add({ [path]: plainText(value) });
  }
}

function contextDocument(state: ContextState): object {
  return { id: state.id, contextData: [...state.values()].map(([path, value]) => ({ path, value })) };
}
