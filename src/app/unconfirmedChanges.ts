import { type ActionCall, createActionCallFromItem } from '../engine/actions/actionCall';
import type { ChangeCallbacks } from '../engine/actions/actionEvent';
import type { CallQueue } from '../engine/actions/callQueue';
import { emptyResult } from '../engine/actions/response';
import type { Device } from '../platform/device';
import { isRecent } from '../platform/isRecent';
import { randomUuid } from '../platform/randomUuid';
import { runWhenVisible } from '../platform/runWhenVisible';
import { readValuesIdentifyingShopperAndStore } from '../platform/settings';
import { applyCallResult, createUnansweredOrderMessage } from '../services/actions/applyCallResult';
import type { AppServices } from '../services/appServices';
import type { MessageContent } from '../services/messages/messages';

/**
 * The prefix of the storage keys for unconfirmed changes. Each time the shopper leaves the app, the changes are stored
 * under a new key.
 */
const storageKeyPrefix = 'untold ';
/**
 * Changes that are older than this are not sent again. The shopper may have set the same value on another phone since
 * then.
 */
const maxResendAgeMs = 60_000;
/**
 * After a restart, a stored change is sent only once. A later retry could overwrite a newer value that the shopper has
 * set since.
 */
const resentOnce: ChangeCallbacks = { neverRetry: true };

/** The data that the app stores when it goes to the background, because the phone may close the app there. */
interface UnconfirmedState {
  readonly leftAt: number;
  readonly shopper: string;
  /**
   * The shopper's changes to amounts, choices and text fields that the backend hasn't confirmed. The backend may or may
   * not have received them.
   */
  readonly settings: readonly Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'>[];
  /**
   * Messages to show at the next start: those that the shopper hasn't read, and a warning for each order that was sent
   * but not confirmed, because the shop may have received it.
   */
  readonly news: readonly MessageContent[];
}

/**
 * Stores unconfirmed changes and unread messages when the app goes to the background. Call the returned function when
 * the shopper comes back. It deletes the stored copy, because the app still has everything in memory.
 */
export function storeUnconfirmedState({ device, messages }: AppServices, queue: CallQueue): () => void {
  const { store, withLock } = device;
  const key = storageKeyPrefix + randomUuid();
  const storeState = () => {
    const state: UnconfirmedState = {
      leftAt: Date.now(),
      shopper: serializeIdentity(store),
      settings: findChangesToResend(queue),
      news: findMessagesForNextStart(messages, queue),
    };
    if (state.settings.length + state.news.length > 0) store.write(key, JSON.stringify(state));
    else store.remove(key);
  };
  storeState();
  // Messages that arrive in the background are stored, too, because the shopper can't see them yet.
  const unsubscribe = messages.subscribe(storeState);
  // The lock tells other tabs that this tab is still open.
  const releaseLock = holdLock(key, withLock);
  return () => {
    unsubscribe();
    store.remove(key);
    releaseLock();
  };
}

/** Holds a lock until the returned function is called. */
function holdLock(key: string, withLock: Device['withLock']): () => void {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // The request for the lock fails if the tab is being closed. A closed tab needs no lock, so the error is ignored.
  withLock(key, () => released).catch(() => {});
  return release;
}

/**
 * Returns the unconfirmed changes that must be stored, so that the app can resend them after a restart. This includes
 * changes that were already resent after an earlier restart and are still unconfirmed. Changes with secrets, such as a
 * PIN, are left out, because secrets must not be stored.
 */
function findChangesToResend({ unfinishedUserChangesOfSession }: CallQueue): UnconfirmedState['settings'] {
  return unfinishedUserChangesOfSession
    .filter(({ isRepeatableChange, call }) => isRepeatableChange || call.callbacks === resentOnce)
    .filter(({ call }) => call.secretKeys.length === 0)
    .map(({ call: { type, url, parameters, queue, role, from } }) => ({ type, url, parameters, queue, role, from }));
}

function findMessagesForNextStart(messages: AppServices['messages'], queue: CallQueue): readonly MessageContent[] {
  // Orders are never sent twice. Instead, a message tells the shopper that the order may have reached the shop.
  const orders = queue.unfinishedUserChangesOfSession.filter(({ call }) => call.role === 'order');
  return [
    ...messages.unreadImportant.map(({ content }) => content),
    ...orders.map(({ call }) => createUnansweredOrderMessage(call)),
  ];
}

/**
 * Restores what `storeUnconfirmedState` has stored before a restart: sends the changes again, and shows the messages.
 * Skips the data of tabs that are still open. `reloadPage` reloads the open page, which doesn't contain the changes
 * yet.
 */
export function resendStoredChangesAndShowStoredMessages(
  app: AppServices,
  queue: CallQueue,
  reloadPage: () => void,
): void {
  const { store, withLock } = app.device;
  const keys = store.keys().filter((key) => key.startsWith(storageKeyPrefix));
  for (const key of keys) withLock(key, () => restoreState(key, app, queue, reloadPage)).catch(app.report);
}

/** Restores what was stored under this key, unless another shopper has signed in since. */
async function restoreState(key: string, app: AppServices, queue: CallQueue, reloadPage: () => void): Promise<void> {
  const { store } = app.device;
  // The state is missing if another tab has already restored it.
  const state: UnconfirmedState | null = JSON.parse(store.read(key) ?? 'null');
  if (state?.shopper === serializeIdentity(store)) {
    // The messages stay stored until the shopper has seen them, because the app may close again before that. The
    // changes are removed now, because the queue sends them, and they must not be sent a second time.
    store.write(key, JSON.stringify({ ...state, settings: [] }));
    resendChanges(state, app, queue, reloadPage);
    await showMissedMessages(state.news, app, reloadPage);
  }
  store.remove(key);
}

function resendChanges(
  { leftAt, settings: changes }: UnconfirmedState,
  app: AppServices,
  queue: CallQueue,
  reloadPage: () => void,
): void {
  // If the first page is already shown, the shopper may have set newer values on that page.
  const mayResend = isRecent(leftAt, maxResendAgeMs) && !app.lifecycle.isFirstPageShown;
  if (!mayResend || changes.length === 0) return;
  for (const change of changes) resendChange(change, app, queue).catch(app.report);
  // The changes have just been sent again, but the open page still shows the old state, so reload it. Orders wait until
  // the reload is finished.
  reloadPage();
}

/** Shows the messages from before a restart, as soon as the shopper can read them. */
async function showMissedMessages(
  missedMessages: readonly MessageContent[],
  { lifecycle, messages }: AppServices,
  reloadPage: () => void,
): Promise<void> {
  await lifecycle.firstPageShown;
  await new Promise<void>((resolve) => void runWhenVisible(resolve));
  // One of the messages may say that it is unclear whether an order reached the shop. The shopper will check the page
  // for the order, so the page must be up to date.
  if (missedMessages.length > 0) reloadPage();
  for (const message of missedMessages) messages.showOrPostpone(message);
}

/**
 * Sends a change again. The page on which the shopper made the change is closed, so everything in the response that
 * concerns a page is ignored. If the change is refused, the shopper still gets a message.
 */
async function resendChange(
  { url, type, parameters, ...otherProperties }: UnconfirmedState['settings'][number],
  app: AppServices,
  queue: CallQueue,
): Promise<void> {
  const action = { action: url, type, parameters };
  const call = {
    ...createActionCallFromItem(action, app.engine.states),
    ...otherProperties,
    callbacks: resentOnce,
  };
  const { outcome, message, overlayMessage } = await queue.enqueueWithoutPage(call);
  if (outcome === 'done') return;
  const result = { ...emptyResult, outcome, message, overlayMessage };
  await app.lifecycle.firstPageShown;
  // The parameters may name a page to open after a failure. They are removed, because the shopper no longer expects a
  // page to open.
  await applyCallResult({ result, call: { ...call, parameters: {} }, page: '' }, app);
}

function serializeIdentity(store: Device['store']): string {
  return JSON.stringify(readValuesIdentifyingShopperAndStore(store));
}
