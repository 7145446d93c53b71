import { withTimeout } from '../timeLimits';

/** Timeout for a subscription. Some browsers never give up when their push service is unreachable. */
const subscribeTimeoutMs = 20_000;

/** Push messages of the shop, by Web Push. They arrive even while the app is closed. */
export const push = {
  /** Whether push messages can be used: the browser must support them, and the service worker must be active. */
  async isPushAvailable(): Promise<boolean> {
    return (await findPushManager()) !== undefined;
  },

  /**
   * Subscribes this phone to push messages, and returns the subscription as JSON. `publicKey` is the shop's key: only
   * the holder of the matching private key can send messages to this subscription. Returns undefined if the browser has
   * no push service or can't reach it.
   */
  async subscribeToPush(publicKey: string): Promise<string | undefined> {
    const pushManager = await findPushManager();
    if (!pushManager) return undefined;
    const subscription = await withTimeout(subscribeOrReplace(pushManager, publicKey), subscribeTimeoutMs);
    return subscription && JSON.stringify(subscription);
  },

  /** Returns false if there was no subscription. */
  async unsubscribeFromPush(): Promise<boolean> {
    const subscription = await (await findPushManager())?.getSubscription();
    return (await subscription?.unsubscribe()) ?? false;
  },

  /** Removes the app's notifications from the phone's notification list. */
  async closeNotifications(): Promise<void> {
    const worker = await navigator.serviceWorker?.getRegistration();
    for (const notification of (await worker?.getNotifications()) ?? []) notification.close();
  },
};

/**
 * Subscribes to push messages. If there is a subscription with another key, it is replaced. Returns undefined if the
 * push service can't be reached.
 */
async function subscribeOrReplace(pushManager: PushManager, publicKey: string): Promise<PushSubscription | undefined> {
  try {
    return await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: publicKey });
  } catch (error) {
    const { name } = error as DOMException;
    if (name === 'AbortError') return undefined;
    // The browser allows only one subscription, so an old one with another key has to be removed first.
    const isReplaceable = name === 'InvalidStateError' && (await push.unsubscribeFromPush());
    if (!isReplaceable) throw error;
    return subscribeOrReplace(pushManager, publicKey);
  }
}

async function findPushManager(): Promise<PushManager | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration();
  return worker?.active ? worker.pushManager : undefined;
}
