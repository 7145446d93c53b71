import { integer, type JsonMap, listOf, map, mapOf, milliseconds, seconds, text, truth } from '../../records/kinds';
import { nested, type Of, prepared, record } from '../../records/record';
import { equal, plainText } from '../../records/values';
import { ExpressionBindingDocument, NodeReplacement } from './records';

/** What the backend's answers say, and what a page is told to do by them. */

const itemFields = {
  /** An address, or the name of something that the app does. */
  action: text(''),
  /** "get", "post", "navigation" ... */
  type: text(''),
  parameters: mapOf(text)({}),
};

/** An action in short: an address or "action:..." name, and the name of its type. */
export const ActionItem = record('ActionItem', itemFields);
export type ActionItem = Of<typeof ActionItem>;

/** An action that runs once, after a time. */
export const TimedAction = record('TimedAction', { ...itemFields, timeInMilliseconds: milliseconds(1000) });
export type TimedAction = Of<typeof TimedAction>;

export const ButtonItem = record('ButtonItem', {
  label: text(''),
  ...itemFields,
  key: text(''),
});
export type ButtonItem = Of<typeof ButtonItem>;

/**
 * A message over the page: "banner", "dialog", or for any other type a short note. A tap or a swipe puts all but a dialog away
 * before their time.
 */
export const OverlayMessage = record(
  'OverlayMessage',
  {
    /** Stands above the message of a dialog. */
    title: text(''),
    message: text(''),
    /** So long a short note stays, or else as long as its words need. */
    waitForSeconds: seconds(),
    type: text(''),
    /** Of a banner: "info", "warning", "error" or "success". What warns or tells of an error stays until it could be read. */
    style: text(''),
    /** Its buttons: two, or one on a short note. In a dialog the second stands out, and one alone has "Dismiss" beside it. */
    actions: listOf(ButtonItem)([]),
    maxLines: integer(4),
    /** So long a banner stays: 8 when not given, and longer for many words. */
    durationInSeconds: seconds(),
  },
  { writeNull: true },
);
export type OverlayMessage = Of<typeof OverlayMessage>;

const TrackingEvent = record('TrackingEvent', { eventName: text(''), parameters: map({}) });

/** Answers name the node to replace in one of two ways. */
const answeredReplacement = prepared(NodeReplacement, (document) => {
  const target = Object.hasOwn(document, 'targetNodeId') ? document.targetNodeId : document.nodeId;
  return { ...document, targetNodeId: plainText(target) };
});

const parameters = record(
  'ActionParameters',
  {
    /** Forgets the answers that the app could still use. */
    cleanAllCache: truth(false),
    /** The route to open. */
    goTo: text(),
    /** A new configuration of the app. */
    save: map(),
    /** "light" or "dark", for a page in the app's own look. A theme has its own mode. */
    themeMode: text(),
    /** The theme that this page wears. */
    themeName: text(),
    /** Closes the pages between the first one and this. */
    cleanStack: truth(false),
    /** Lets the other open pages load again when they are next seen. */
    invalidateStack: truth(false),
    /** A short note over the page. */
    message: text(),
    /** What outside services are told, as far as the shopper lets them know. */
    trackDataList: listOf(TrackingEvent)([]),
    /** Loads the page again. What lies over it stays open, but for the dialog or tray whose button has asked. */
    reload: truth(false),
    /** Closes what has asked: the page, or the dialog or tray over it. */
    closePage: truth(false),
    overlayMessage: nested(OverlayMessage)(),
    /** Closes all that lies over the page, but for what the shopper has opened since they set off the call. */
    closeModal: truth(false),
    /** Nodes of the page that take the place of others. */
    partialUpdates: listOf(answeredReplacement)([]),
    /** New values for the state of the page. */
    reactions: listOf(ExpressionBindingDocument)([]),
    /** Actions that run once, after a time. What only asks is tried again when there was no answer. */
    pollings: listOf(TimedAction)([]),
    /** Actions that run whenever the shopper leaves the app. */
    onAppPaused: listOf(ActionItem)([]),
    /** Whenever they come back to it. */
    onAppResumed: listOf(ActionItem)([]),
    /** Whenever they come back to the page. */
    onPageResumed: listOf(ActionItem)([]),
    /** Whenever another page covers this one. */
    onPagePaused: listOf(ActionItem)([]),
    /** When the page has closed, whatever has closed it. */
    onPageClosed: listOf(ActionItem)([]),
    /** When the shopper goes back from the page. */
    onPagePopped: listOf(ActionItem)([]),
    /** The same, and the page before it loads again: for a dialog or tray the one below. */
    refreshPreviousPage: truth(false),
    /** A sheet over the page, as "action:show_custom_alert" takes it. */
    customAppAlert: text(),
  },
  { writeNull: true },
);

/** The "action" of an answer: all that it wants done besides drawing. */
const ActionParameters = prepared(parameters, (document) => {
  const name = document.themeType ?? document.themeName ?? undefined;
  return { ...document, themeName: name === undefined ? null : plainText(name) };
});
type ActionParameters = Of<typeof ActionParameters>;

/** An answer of the backend. */
export const ActionResponse = record(
  'ActionResponse',
  {
    /** What is to be done besides. */
    action: nested(ActionParameters)(),
    /** For so many seconds the answer may be used again. */
    lifeTime: integer(0),
    /** 200 to 299 is a success. That of the answer itself when not given. */
    responseCode: integer(-1),
    /** The version of the app's resources; "" says nothing about them. */
    version: text(''),
    /** The page, or the part of it that was asked for: the first of the list. */
    render: listOf(map)(),
  },
  { writeNull: true },
);
export type ActionResponse = Of<typeof ActionResponse>;

/** How a call has ended. */
export type Outcome =
  /** It has done what it was for. */
  | 'done'
  /** It was refused, or is not possible. */
  | 'refused'
  /** The shop has no such page. */
  | 'missing'
  /** It was not sent, as the page has come to say something else than the shopper had read. */
  | 'outdated'
  /** Somebody on the way, such as a gateway, has given up on a change. The backend may have made it all the same. */
  | 'givenUp'
  /** There was no answer, or none that can be read, and nothing has changed. */
  | 'unanswered'
  /** The same, but nothing at all has come back, so the shopper's connection may be to blame. */
  | 'unreached'
  /** A change whose answer can't be read. The backend may have made it. */
  | 'garbled'
  /** A change after which nothing at all has come back. The backend may have made it. */
  | 'lost';

/** What a page does after an action. The app's own handlers give one too: `{ ...emptyResult, goTo: '/home' }`. */
export interface ActionResult extends Omit<ActionParameters, 'cleanAllCache' | 'save' | 'trackDataList'> {
  /** The page, or the part of it, to draw. */
  readonly render: JsonMap | undefined;
  /** `render` is a stored page that stands in while there is no connection. */
  readonly offline: boolean;
  /** The phone has kept the answer from another time, and the backend has not said yet how things are now. */
  readonly outdated: boolean;
  /** All but "done" are failures. */
  readonly outcome: Outcome;
  /** Where the phone keeps the answer, if it does. */
  readonly cacheKey?: string;
}

export const emptyResult: ActionResult = toActionResult(ActionResponse.read({ responseCode: 200 }));
export const failedResult: ActionResult = { ...emptyResult, outcome: 'refused' };
export const outdatedResult: ActionResult = { ...emptyResult, outcome: 'outdated' };
export const missingResult: ActionResult = { ...emptyResult, outcome: 'missing' };
export const unansweredResult: ActionResult = { ...emptyResult, outcome: 'unanswered' };
export const unreachedResult: ActionResult = { ...emptyResult, outcome: 'unreached' };
export const logoutResult = logoutWith({});
/** The same for somebody who was signed in: their session has ended, and they are told. */
export const endedResult = logoutWith({ isEnded: 'true' });

function logoutWith(parameters: ActionItem['parameters']): ActionResult {
  const polling = { action: 'action:logout', type: 'get', parameters, timeInMilliseconds: 0 };
  return { ...emptyResult, pollings: [TimedAction.read(polling)] };
}

export function endsSession({ pollings }: ActionResult): boolean {
  return equal(pollings, endedResult.pollings);
}

/** An answer says that nothing was done. */
export function isRefused({ outcome }: ActionResult): boolean {
  return outcome === 'refused' || outcome === 'missing' || outcome === 'outdated';
}

/** The backend may have done all the same what it was asked to change. */
export function isUnsure({ outcome }: ActionResult): boolean {
  return outcome === 'givenUp' || outcome === 'garbled' || outcome === 'lost';
}

/** There was no answer, or none that can be read. */
export function isUnanswered(result: ActionResult): boolean {
  return result.outcome === 'unanswered' || result.outcome === 'garbled' || isUnreached(result);
}

/** Nothing at all has come back. */
export function isUnreached({ outcome }: ActionResult): boolean {
  return outcome === 'unreached' || outcome === 'lost';
}

export function toActionResult(response: ActionResponse): ActionResult {
  const { responseCode: code } = response;
  const { cleanAllCache, save, trackDataList, ...told } = response.action ?? ActionParameters.defaults;
  return {
    ...told,
    render: response.render?.[0],
    offline: false,
    outdated: false,
    outcome: code >= 200 && code < 300 ? 'done' : code === 404 ? 'missing' : 'refused',
  };
}
