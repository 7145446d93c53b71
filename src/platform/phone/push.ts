import { withTimeout } from '../timeLimits';

/** Out of reach of their push service some browsers try for ever. So many milliseconds are enough. */
const subscribeTimeoutMs = 20_000;

/** Messages from the shop's server, by Web Push. They reach the phone also while the app is closed. */
export const push = {
  /** Some browsers have no such thing, and none has it before the app is kept for times without a network. */
  async isAvailable(): Promise<boolean> {
    return (await findPushManager()) !== undefined;
  },

  /**
   * Where messages for this phone go, as text. Only the owner of the shop's public key can send some. Undefined when the
   * browser's maker has no service for them, or none that can be reached.
   */
  async subscribe(publicKey: string): Promise<string | undefined> {
    const messages = await findPushManager();
    const subscribe = () => messages?.subscribe({ userVisibleOnly: true, applicationServerKey: publicKey });
    const subscribed = Promise.resolve(subscribe())
      .catch(async (error) => {
        // A subscription for another key is in the way.
        if (error.name !== 'InvalidStateError' || !(await push.unsubscribe())) throw error;
        return subscribe();
      })
      .catch((error) => {
        if (error.name !== 'AbortError') throw error;
      });
    return JSON.stringify(await withTimeout(subscribed, subscribeTimeoutMs));
  },

  /** False when there was nothing to end. */
  async unsubscribe(): Promise<boolean> {
    const subscription = await (await findPushManager())?.getSubscription();
    return (await subscription?.unsubscribe()) ?? false;
  },

  /** Takes the messages away that the phone still shows. */
  async clear(): Promise<void> {
    const worker = await navigator.serviceWorker?.getRegistration();
    for (const notification of (await worker?.getNotifications()) ?? []) notification.close();
  },
};

async function findPushManager(): Promise<PushManager | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration();
  return worker?.active ? worker.pushManager : undefined;
}
