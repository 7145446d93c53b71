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

/** Begins the names of what was left, one for each time. */
const storageKeyPrefix = 'untold ';
/** After so many milliseconds they may have set something else on another phone. */
const maxResendAgeMs = 60_000;
/** What is told once more after a new start is not told a third time: by then there may be something newer. */
const resentOnce: ChangeCallbacks = { neverRetry: true };

/** Somebody has left, and the phone may end the app. */
interface UnconfirmedState {
  readonly leftAt: number;
  readonly shopper: string;
  /** Amounts, choices and words. Nobody knows what of them has reached the shop, and in which order. */
  readonly settings: readonly Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'>[];
  /** What the shopper has to know: of each order that may have arrived, and what they could not read yet. */
  readonly news: readonly MessageContent[];
}

/** The result is for an app that is back, and knows itself what it has to tell. */
export function storeUnconfirmedWhileAway({ device, messages }: AppServices, queues: CallQueue): () => void {
  const { store, withLock } = device;
  const key = storageKeyPrefix + randomId();
  const keep = () => {
    const { unconfirmedChanges } = queues;
    const settings = unconfirmedChanges
      .filter(({ canRetry, call }) => (canRetry || call.callbacks === resentOnce) && call.secretKeys.length === 0)
      .map(({ call: { type, url, parameters, queue, role, from } }) => ({ type, url, parameters, queue, role, from }));
    // An order goes out once.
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
  // Nobody reads what is said from now on.
  const stop = messages.subscribe(keep);
  let comeBack = () => {};
  const isBack = new Promise<void>((resolve) => {
    comeBack = resolve;
  });
  // A tab that is closing gets the name no more, and needs it no more.
  withLock(key, () => isBack).catch(() => {});
  return () => {
    stop();
    store.remove(key);
    comeBack();
  };
}

/**
 * The app has begun anew. It tells the shop once more what was set, and the shopper what they have to know. What was left in
 * a tab that still lives waits until that is back or gone. `reloadPage` is for the page, which has not known of it.
 */
export function resendChangesAndShowMissedMessages(app: AppServices, queue: CallQueue, reloadPage: () => void): void {
  const { device, lifecycle, messages, report } = app;
  const { store, withLock } = device;
  const tell = async (key: string) => {
    const kept: Partial<UnconfirmedState> = JSON.parse(store.read(key) ?? '{}');
    const { leftAt = 0, shopper, settings = [], news = [] } = kept;
    if (shopper === shopperKey(store)) {
      // From now on this app keeps what it tells the shop. The shopper has to be there to hear the rest.
      store.write(key, JSON.stringify({ ...kept, settings: [] }));
      const isLatest = isRecent(leftAt, maxResendAgeMs) && !lifecycle.isFirstPageShown;
      if (isLatest && settings.length > 0) {
        resendChanges(settings, app, queue).catch(report);
        // The page waits a moment for the answers, and is outdated until it knows of them. An order waits for that.
        reloadPage();
      }
      await lifecycle.firstPageShown;
      await new Promise<void>((resolve) => void runWhenVisible(resolve));
      // Whoever reads that something may have reached the shop looks at the page for it.
      if (news.length > 0) reloadPage();
      for (const words of news) messages.show(words);
    }
    store.remove(key);
  };
  for (const key of store.keys()) if (key.startsWith(storageKeyPrefix)) withLock(key, () => tell(key)).catch(report);
}

/** The page that has asked is gone. What the answers want of it is, too, but the shopper hears what was refused. */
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
