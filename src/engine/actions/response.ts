import { boolean, integer, type JsonMap, listOf, map, mapOf, milliseconds, seconds, text } from '../../records/codecs';
import { nested, prepared, type RecordOf, record } from '../../records/record';
import { deepEqual, formatWithoutQuotes } from '../../records/values';
import { ExpressionBindingDocument, NodeReplacement } from './records';

/** Schemas for the backend's responses, and for the actions and page updates that a response can contain. */

const itemFields = {
  /** The URL to request, or the name of an action that the app runs itself, such as "action:close_page". */
  action: text(''),
  /** The type of the action, such as "get", "post" or "navigation". An unknown type counts as "get". */
  type: text(''),
  /** The parameters of the action. All values are texts. */
  parameters: mapOf(text)({}),
};

/** An action in short form: a type, parameters, and either a URL or the name of an app action. */
export const ActionItem = record('ActionItem', itemFields);
export type ActionItem = RecordOf<typeof ActionItem>;

/** An action that runs once, after a delay. */
export const TimedAction = record('TimedAction', {
  ...itemFields,
  /** How long to wait before the action runs. */
  timeInMilliseconds: milliseconds(1000),
});
export type TimedAction = RecordOf<typeof TimedAction>;

/** A button of an `OverlayMessage`, with the action that it runs. */
export const ButtonItem = record('ButtonItem', {
  /** The text of the button. A button without a text is not shown. */
  label: text(''),
  ...itemFields,
  /** Has no effect. */
  key: text(''),
});
export type ButtonItem = RecordOf<typeof ButtonItem>;

/**
 * A message in front of the page. The shopper can close a banner or snackbar early with a tap or a swipe. A dialog only
 * closes with its buttons.
 */
export const OverlayMessage = record(
  'OverlayMessage',
  {
    /** The title of a dialog. Banners and snackbars have no title. */
    title: text(''),
    /** The text of the message. Without a text, no message is shown. */
    message: text(''),
    /**
     * How long a snackbar stays on the screen, in seconds. Default: as long as it takes to read the text, at least 2
     * seconds.
     */
    waitForSeconds: seconds(),
    /** "banner" or "dialog". Any other text shows a snackbar. */
    type: text(''),
    /**
     * The style of a banner: "info", "warning", "error" or "success". Warnings and errors stay on the screen until the
     * shopper has had time to read them, even if another page opens.
     */
    style: text(''),
    /**
     * The buttons: up to two in a banner or dialog, and one in a snackbar. In a dialog, the second button is
     * highlighted. If a dialog has only one button, the app adds the button "Dismiss".
     */
    actions: listOf(ButtonItem)([]),
    /** The maximum number of text lines in a banner. A snackbar always shows up to 4 lines. */
    maxLines: integer(4),
    /**
     * How long a banner stays on the screen, in seconds. Default: 8 seconds, or longer if the text takes longer to
     * read.
     */
    durationInSeconds: seconds(),
  },
  { writeNull: true },
);
export type OverlayMessage = RecordOf<typeof OverlayMessage>;

const TrackingEvent = record('TrackingEvent', {
  /** The name of the event. */
  eventName: text(''),
  /** The properties of the event. */
  parameters: map({}),
});

/**
 * A response can name the node to replace in `targetNodeId` or in `nodeId`. If both are present, `targetNodeId` is
 * used.
 */
const answeredReplacement = prepared(NodeReplacement, (document) => {
  const target = Object.hasOwn(document, 'targetNodeId') ? document.targetNodeId : document.nodeId;
  return { ...document, targetNodeId: formatWithoutQuotes(target) };
});

const parameters = record(
  'ActionParameters',
  {
    /** Deletes all responses that the app has cached. */
    cleanAllCache: boolean(false),
    /** The route of a page to open. */
    goTo: text(),
    /** Changes to the configuration of the app, such as new routes or themes. */
    save: map(),
    /**
     * The mode of the page: "light" or "dark". Only used for pages without a theme, because each theme has its own
     * mode.
     */
    themeMode: text(),
    /** The name of the theme that this page uses. The theme must be part of the configuration. */
    themeName: text(),
    /** Closes all pages between the first page and the current one. */
    cleanStack: boolean(false),
    /** Marks all other open pages as outdated. Each of these pages is reloaded when the shopper returns to it. */
    invalidateStack: boolean(false),
    /** A short message, usually at the bottom of the screen. It disappears by itself. */
    message: text(),
    /**
     * Events to report to analytics services. Services that may not receive an event, for example because the shopper
     * hasn't agreed, are skipped.
     */
    trackDataList: listOf(TrackingEvent)([]),
    /** Reloads the page. Dialogs and trays stay open, except the one whose button has sent the request. */
    reload: boolean(false),
    /**
     * Closes the page that has sent the request. If the request came from a dialog or tray, only this dialog or tray is
     * closed.
     */
    closePage: boolean(false),
    /** A message in front of the page, as a banner, a dialog or a snackbar. */
    overlayMessage: nested(OverlayMessage)(),
    /**
     * Closes all dialogs, trays and menus on top of the page, except those that the shopper has opened since sending
     * the request.
     */
    closeModal: boolean(false),
    /** New nodes, each of which replaces a node on the page. */
    partialUpdates: listOf(answeredReplacement)([]),
    /** Changes to the state of the page. The app makes them as soon as the response arrives. */
    reactions: listOf(ExpressionBindingDocument)([]),
    /** Actions that run once, after a delay. If a "get" fails because there is no connection, it is repeated later. */
    pollings: listOf(TimedAction)([]),
    /** Actions that run whenever the shopper switches to another app. */
    onAppPaused: listOf(ActionItem)([]),
    /** Actions that run whenever the shopper returns to this app. */
    onAppResumed: listOf(ActionItem)([]),
    /** Actions that run whenever the shopper returns to this page from another page. */
    onPageResumed: listOf(ActionItem)([]),
    /** Actions that run whenever another page opens on top of this page. */
    onPagePaused: listOf(ActionItem)([]),
    /** Actions that run when the page closes, for whatever reason. */
    onPageClosed: listOf(ActionItem)([]),
    /** Actions that run when the shopper leaves the page with the back button. */
    onPagePopped: listOf(ActionItem)([]),
    /**
     * Closes the page, and reloads the page below it. If the request came from a dialog or tray, only this dialog or
     * tray is closed, and the page below it is reloaded.
     */
    refreshPreviousPage: boolean(false),
    /**
     * A sheet to open on top of the page, as a JSON string in the format of `alertPayload` in
     * "action:show_custom_alert".
     */
    customAppAlert: text(),
  },
  { writeNull: true },
);

/**
 * The field `action` of a response. It contains everything that the app does besides drawing the page, such as showing
 * a message.
 */
const ActionParameters = prepared(parameters, (document) => {
  const name = document.themeType ?? document.themeName ?? undefined;
  return { ...document, themeName: name === undefined ? null : formatWithoutQuotes(name) };
});
type ActionParameters = RecordOf<typeof ActionParameters>;

/** A response of the backend. */
export const ActionResponse = record(
  'ActionResponse',
  {
    /** Instructions for the app, such as to show a message or to open another page. */
    action: nested(ActionParameters)(),
    /** How long the app may cache this response, in seconds. With 0, the response is not cached. */
    lifeTime: integer(0),
    /** A status code that replaces the HTTP status of the response. 200 to 299 mean success. */
    responseCode: integer(-1),
    /**
     * The version of the shop's configuration. When the version changes, the app deletes its cache and loads the
     * configuration again. An empty text changes nothing.
     */
    version: text(''),
    /** A list with one node: the page, or the requested part of the page. Further nodes are ignored. */
    render: listOf(map)(),
  },
  { writeNull: true },
);
export type ActionResponse = RecordOf<typeof ActionResponse>;

/** How a call has ended. */
export type Outcome =
  /** The call has succeeded. */
  | 'done'
  /**
   * The backend has refused the call. Or the call was an action that the app runs itself, and the action has failed.
   */
  | 'refused'
  /** The requested page doesn't exist. */
  | 'missing'
  /** The call wasn't sent, because the values on the page have changed since the tap. */
  | 'outdated'
  /**
   * The backend has answered a change with a server error, for example because a gateway has stopped waiting. The
   * backend may have made the change.
   */
  | 'givenUp'
  /**
   * The app got no readable response, but the call can't have changed anything at the backend: it only reads data, or
   * was never sent.
   */
  | 'unanswered'
  /**
   * The app got no response at all, maybe because the phone is offline. The call can't have changed anything at the
   * backend: it only reads data, or was never sent.
   */
  | 'unreached'
  /** The app can't read the response to a change. The backend may have made the change. */
  | 'garbled'
  /** The app got no response to a change. The backend may have made the change. */
  | 'lost';

/**
 * The result of a call. It tells the page what to do next, for example to show new content or to open another page.
 * Actions that the app runs itself return such a result, too, for example `{ ...emptyResult, goTo: '/home' }`.
 */
export interface ActionResult extends Omit<ActionParameters, 'cleanAllCache' | 'save' | 'trackDataList'> {
  /** The new page, or a part of it. */
  readonly render: JsonMap | undefined;
  /** Whether `render` is a stored page that is shown because there is no connection. */
  readonly offline: boolean;
  /** Whether the response comes from the cache, and the backend hasn't confirmed yet that it is still valid. */
  readonly outdated: boolean;
  /** How the call has ended. Every outcome except "done" is a failure. */
  readonly outcome: Outcome;
  /** The key of the response in the cache. Undefined if the response isn't cached. */
  readonly cacheKey?: string;
}

export const emptyResult: ActionResult = toActionResult(ActionResponse.read({ responseCode: 200 }));
export const failedResult: ActionResult = { ...emptyResult, outcome: 'refused' };
export const outdatedResult: ActionResult = { ...emptyResult, outcome: 'outdated' };
export const missingResult: ActionResult = { ...emptyResult, outcome: 'missing' };
export const unansweredResult: ActionResult = { ...emptyResult, outcome: 'unanswered' };
export const unreachedResult: ActionResult = { ...emptyResult, outcome: 'unreached' };
export const logoutResult = createLogoutResult({});
/**
 * The result of a call that the backend has refused because the session has ended. This result signs the shopper out,
 * and tells them why.
 */
export const endedSessionResult = createLogoutResult({ isEnded: 'true' });

function createLogoutResult(parameters: ActionItem['parameters']): ActionResult {
  const polling = { action: 'action:logout', type: 'get', parameters, timeInMilliseconds: 0 };
  return { ...emptyResult, pollings: [TimedAction.read(polling)] };
}

export function endsSession({ pollings }: ActionResult): boolean {
  return deepEqual(pollings, endedSessionResult.pollings);
}

/**
 * Whether the call was refused, or dropped before it was sent. In both cases, the call has changed nothing at the
 * backend.
 */
export function isRefused({ outcome }: ActionResult): boolean {
  return outcome === 'refused' || outcome === 'missing' || outcome === 'outdated';
}

/** Whether the backend may have made the change although the call has failed. */
export function mayHaveSucceeded({ outcome }: ActionResult): boolean {
  return outcome === 'givenUp' || outcome === 'garbled' || outcome === 'lost';
}

/** Whether the app got no response, or a response that it can't read. */
export function isUnansweredOrUnreadable(result: ActionResult): boolean {
  return result.outcome === 'unanswered' || result.outcome === 'garbled' || isUnreached(result);
}

/** Whether the app got no response at all, maybe because the phone is offline. */
export function isUnreached({ outcome }: ActionResult): boolean {
  return outcome === 'unreached' || outcome === 'lost';
}

export function toActionResult({ action, render = [], responseCode }: ActionResponse): ActionResult {
  // The app handles `cleanAllCache`, `save` and `trackDataList` as soon as a response arrives, so they aren't passed on
  // to the page.
  const { cleanAllCache, save, trackDataList, ...effectsOnPage } = action ?? ActionParameters.defaults;
  return {
    ...effectsOnPage,
    render: render[0],
    offline: false,
    outdated: false,
    outcome: outcomeOfStatus(responseCode),
  };
}

function outcomeOfStatus(status: number): Outcome {
  if (status >= 200 && status < 300) return 'done';
  return status === 404 ? 'missing' : 'refused';
}
