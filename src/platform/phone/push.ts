/** Messages from the shop's server, by Web Push. They reach the phone also while the app is closed. */
export const push = {
  /** Some browsers have no such thing, and none has it before the app is kept for times without a network. */
  async isPossible(): Promise<boolean> {
    return (await manager()) !== undefined;
  },

  /**
   * Where messages for this phone go, as text. Only the owner of the shop's public key can send some. Undefined when the
   * browser's maker has no service for them, or none that can be reached.
   */
  async subscribe(publicKey: string): Promise<string | undefined> {
    const messages = await manager();
    const subscribe = () => messages?.subscribe({ userVisibleOnly: true, applicationServerKey: publicKey });
    try {
      return JSON.stringify(await subscribe());
    } catch (error) {
      // A subscription for another key may be in the way.
      if (await push.unsubscribe()) return JSON.stringify(await subscribe());
      if (error instanceof DOMException && error.name === 'AbortError') return undefined;
      throw error;
    }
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
