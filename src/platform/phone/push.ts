/** Messages from the shop's server, by Web Push. They reach the phone also while the app is closed. */
export const push = {
  /** Some browsers have no such thing, and none has it before the app is kept for times without a network. */
  async isPossible(): Promise<boolean> {
    return (await manager()) !== undefined;
  },

  /**
   * Where messages for this phone go, as text. Only the owner of the shop's public key can send some. It fails without
   * the shopper's permission, and where the browser's maker has no service for messages.
   */
  async subscribe(publicKey: string): Promise<string> {
    const messages = await manager();
    if (!messages) throw new Error('This browser takes no push messages.');
    const subscribe = () => messages.subscribe({ userVisibleOnly: true, applicationServerKey: publicKey });
    const subscription = await subscribe().catch(async (error) => {
      // One for another key is in the way.
      if (!(await push.unsubscribe())) throw error;
      return subscribe();
    });
    return JSON.stringify(subscription);
  },

  /** False when there was nothing to end. */
  async unsubscribe(): Promise<boolean> {
    const subscription = await (await manager())?.getSubscription();
    return (await subscription?.unsubscribe()) ?? false;
  },
};

async function manager(): Promise<PushManager | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration();
  return worker?.active ? worker.pushManager : undefined;
}
