import { integer, type JsonMap, listOf, map, mapOf, milliseconds, seconds, text, truth } from '../../records/kinds';
import { nested, type Of, prepared, record } from '../../records/record';
import { plainText } from '../../records/values';
import { ExpressionBindingDocument, NodeReplacement } from './records';

/** What the backend's answers say, and what a page is told to do by them. */

const itemFields = { action: text(''), type: text(''), parameters: mapOf(text)({}) };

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

/** A message over the page: "banner", "dialog", or for any other type a short note. */
export const OverlayMessage = record(
  'OverlayMessage',
  {
    title: text(''),
    message: text(''),
    waitForSeconds: seconds(),
    type: text(''),
    style: text(''),
    actions: listOf(ButtonItem)([]),
    maxLines: integer(4),
    durationInSeconds: seconds(),
  },
  { writeNull: true },
);
export type OverlayMessage = Of<typeof OverlayMessage>;

export const TrackingEvent = record('TrackingEvent', { eventName: text(''), parameters: map({}) });
export type TrackingEvent = Of<typeof TrackingEvent>;

/** Answers name the node to replace in one of two ways. */
const answeredReplacement = prepared(NodeReplacement, (document) => {
  const target = Object.hasOwn(document, 'targetNodeId') ? document.targetNodeId : document.nodeId;
  return { ...document, targetNodeId: plainText(target) };
});

const parameters = record(
  'ActionParameters',
  {
    cleanAllCache: truth(false),
    goTo: text(),
    /** A new configuration of the app. */
    save: map(),
    themeMode: text(),
    themeName: text(),
    cleanStack: truth(false),
    invalidateStack: truth(false),
    message: text(),
    trackDataList: listOf(TrackingEvent)([]),
    reload: truth(false),
    closePage: truth(false),
    overlayMessage: nested(OverlayMessage)(),
    closeModal: truth(false),
    partialUpdates: listOf(answeredReplacement)([]),
    reactions: listOf(ExpressionBindingDocument)([]),
    pollings: listOf(TimedAction)([]),
    onAppPaused: listOf(ActionItem)([]),
    onAppResumed: listOf(ActionItem)([]),
    onPageResumed: listOf(ActionItem)([]),
    onPagePaused: listOf(ActionItem)([]),
    onPageClosed: listOf(ActionItem)([]),
    onPagePopped: listOf(ActionItem)([]),
    refreshPreviousPage: truth(false),
    customAppAlert: text(),
  },
  { writeNull: true },
);

/** The "action" of an answer: all that it wants done besides drawing. */
export const ActionParameters = prepared(parameters, (document) => {
  const name = document.themeType ?? document.themeName ?? undefined;
  return { ...document, themeName: name === undefined ? null : plainText(name) };
});
export type ActionParameters = Of<typeof ActionParameters>;

/** An answer of the backend. */
export const ActionResponse = record(
  'ActionResponse',
  {
    action: nested(ActionParameters)(),
    /** For so many seconds the answer may be used again. */
    lifeTime: integer(0),
    responseCode: integer(-1),
    /** The version of the app's resources; "" says nothing about them. */
    version: text(''),
    render: listOf(map)(),
  },
  { writeNull: true },
);
export type ActionResponse = Of<typeof ActionResponse>;

/** What a page does after an action. The app's own handlers give one too: `{ ...emptyResult, goTo: '/home' }`. */
export interface ActionResult extends Omit<ActionParameters, 'cleanAllCache' | 'save' | 'trackDataList'> {
  /** The page, or the part of it, to draw. */
  readonly render: JsonMap | undefined;
  /** The app's resources have changed since they were loaded. */
  readonly versionChanged: boolean;
  /** `render` is a stored page that stands in while there is no connection. */
  readonly offline: boolean;
  readonly failed: boolean;
  /** Failed because there was no answer, or none that can be read. */
  readonly unanswered: boolean;
  /** The backend may have done all the same what it was asked to change. */
  readonly unsure: boolean;
  /** Failed because the shop has no such page. */
  readonly missing: boolean;
}

export const emptyResult: ActionResult = toActionResult(ActionResponse.read({ responseCode: 200 }), false);
export const failedResult: ActionResult = { ...emptyResult, failed: true };
export const unansweredResult: ActionResult = { ...failedResult, unanswered: true };
export const missingResult: ActionResult = { ...failedResult, missing: true };
export const logoutResult: ActionResult = {
  ...emptyResult,
  pollings: [TimedAction.read({ action: 'action:logout', type: 'get', timeInMilliseconds: 0 })],
};

export function toActionResult(response: ActionResponse, versionChanged: boolean): ActionResult {
  const { cleanAllCache, save, trackDataList, ...told } = response.action ?? ActionParameters.defaults;
  return {
    ...told,
    closeModal: told.closeModal || told.reload,
    render: response.render?.[0],
    versionChanged,
    offline: false,
    failed: response.responseCode < 200 || response.responseCode >= 300,
    unanswered: false,
    unsure: false,
    missing: response.responseCode === 404,
  };
}
