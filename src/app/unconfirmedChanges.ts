import { type ActionCall, createActionCallFromItem } from '../engine/actions/actionCall';
import type { ChangeCallbacks } from '../engine/actions/actionEvent';
import type { CallQueue } from '../engine/actions/callQueue';
import { emptyResult } from '../engine/actions/response';
import type { Device } from '../platform/device';
import { isRecent } from '../platform/isRecent';
import { randomId } from '../platform/randomId';
import { runWhenVisible } from '../platform/runWhenVisible';
import { sessionIdentity } from '../platform/settings';
import { applyResult, createUnsureMessage } from '../services/actions/applyResult';
import type { AppServices } from '../services/appServices';
import type { MessageContent } from '../services/messages/messages';

/** The prefix of the storage keys. Each time that the shopper leaves the app, the data gets a new key. */
const storageKeyPrefix = 'untold ';
/** The age up to which a change is sent again. Later, the shopper may have changed the same thing on another phone. */
const maxResendAgeMs = 60_000;
/**
 * A change that is sent again after a restart is not retried after that, because the shopper may have set a newer value
 * by then.
 */
const resentOnce: ChangeCallbacks = { neverRetry: true };

/** What the app stores when the shopper leaves it, because the phone may close an app in the background. */
interface UnconfirmedState {
  readonly leftAt: number;
  readonly shopper: string;
  /** Amounts, choices and typed texts without a response. Any of them may or may not have reached the backend. */
  readonly settings: readonly Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'>[];
  /**
   * Messages for the next start: those that the shopper couldn't read yet, and a warning for each order that may have
   * arrived.
   */
  readonly news: readonly MessageContent[];
}

/**
 * Stores unconfirmed changes and unread messages, as long as the app is in the background. Call the returned function
 * when the shopper comes back: the app still has everything in memory then, so the stored copy is deleted.
 */
export function storeUnconfirmedWhileAway({ device, messages }: AppServices, queues: CallQueue): () => void {
  const { store, withLock } = device;
  const key = storageKeyPrefix + randomId();
  const keep = () => {
    const { unconfirmedChanges } = queues;
    const settings = unconfirmedChanges
      .filter(({ canRetry, call }) => (canRetry || call.callbacks === resentOnce) && call.secretKeys.length === 0)
      .map(({ call: { type, url, parameters, queue, role, from } }) => ({ type, url, parameters, queue, role, from }));
    // An order is never sent twice. The shopper reads that it may have arrived.
    const orders = unconfirmedChanges.filter(({ call }) => call.role === 'order');
    const news = [
      ...messages.unreadImportant.map(({ content }) => content),
      ...orders.map(({ call }) => createUnsureMessage(call)),
    ];
    const untold: UnconfirmedState = { leftAt: Date.now(), shopper: shopperKey(store), settings, news };
    if (settings.length + news.length > 0) store.write(key, JSON.stringify(untold));
    else store.remove(key);
  };
  keep();
  // Nobody can read messages in the background, so they are stored, too.
  const stop = messages.subscribe(keep);
  let comeBack = () => {};
  const isBack = new Promise<void>((resolve) => {
    comeBack = resolve;
  });
  // The lock shows the other tabs that this one still exists. The request for the lock fails if the tab is just
  // closing, and then the lock isn't needed.
  withLock(key, () => isBack).catch(() => {});
  return () => {
    stop();
    store.remove(key);
    comeBack();
  };
}

/**
 * Restores what `storeUnconfirmedWhileAway` has stored before a restart: sends the changes again, and shows the
 * messages. The data of a tab that still exists is left to that tab. `reloadPage` reloads the open page, which doesn't
 * know the changes.
 */
export function resendChangesAndShowMissedMessages(app: AppServices, queue: CallQueue, reloadPage: () => void): void {
  const { device, lifecycle, messages, report } = app;
  const { store, withLock } = device;
  const tell = async (key: string) => {
    const kept: Partial<UnconfirmedState> = JSON.parse(store.read(key) ?? '{}');
    const { leftAt = 0, shopper, settings = [], news = [] } = kept;
    if (shopper === shopperKey(store)) {
      // Removes the changes, because this app now stores them itself if the shopper leaves again. The messages stay
      // stored until the shopper can read them.
      store.write(key, JSON.stringify({ ...kept, settings: [] }));
      const isLatest = isRecent(leftAt, maxResendAgeMs) && !lifecycle.isFirstPageShown;
      if (isLatest && settings.length > 0) {
        resendChanges(settings, app, queue).catch(report);
        // The page counts as outdated until it shows these changes, and an order waits for that.
        reloadPage();
      }
      await lifecycle.firstPageShown;
      await new Promise<void>((resolve) => void runWhenVisible(resolve));
      // The shopper reads that an order may have arrived, and looks at the page to find out. So the page must be up to
      // date.
      if (news.length > 0) reloadPage();
      for (const words of news) messages.show(words);
    }
    store.remove(key);
  };
  for (const key of store.keys()) if (key.startsWith(storageKeyPrefix)) withLock(key, () => tell(key)).catch(report);
}

/**
 * Sends changes again. The page that made them is closed, so everything in the responses that concerns a page is
 * ignored. The shopper still reads which changes were refused.
 */
async function resendChanges(
  settings: UnconfirmedState['settings'],
  app: AppServices,
  queue: CallQueue,
): Promise<void> {
  const answers = settings.map(async ({ url, type, parameters, ...rest }) => {
    const call = {
      ...createActionCallFromItem({ action: url, type, parameters }, app.engine.states),
      ...rest,
      callbacks: resentOnce,
    };
    const { outcome, message, overlayMessage } = await queue.sendWithoutPage(call);
    const result = { ...emptyResult, outcome, message, overlayMessage };
    const follow = () => applyResult({ result, call: { ...call, parameters: {} }, page: '' }, app);
    if (outcome !== 'done') void app.lifecycle.firstPageShown.then(follow);
  });
  await Promise.all(answers);
}

function shopperKey(store: Device['store']): string {
  return JSON.stringify(sessionIdentity(store));
}
