/**
 * Opens a page in a browser profile of its own, which the browser's tools look at as little as can be: those that watch
 * the network make each script start three times slower.
 */
export async function quietProfile(browser) {
  const tools = await browser.newBrowserCDPSession();
  const { browserContextId } = await tools.send('Target.createBrowserContext');
  return {
    async openPage({ width, height }) {
      const { targetId } = await tools.send('Target.createTarget', { url: 'about:blank', browserContextId });
      const { sessionId } = await tools.send('Target.attachToTarget', { targetId });
      const waiting = new Map();
      tools.on('Target.receivedMessageFromTarget', (event) => {
        if (event.sessionId !== sessionId) return;
        const { id, result } = JSON.parse(event.message);
        waiting.get(id)?.(result);
      });
      const send = (method, params = {}) =>
        new Promise((resolve) => {
          const id = waiting.size + 1;
          waiting.set(id, resolve);
          tools.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id, method, params }) });
        });
      await send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
      return {
        send,
        async evaluate(expression) {
          const { result } = await send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
          return result.value;
        },
        close: () => tools.send('Target.closeTarget', { targetId }),
      };
    },
    close: () => tools.send('Target.disposeBrowserContext', { browserContextId }),
  };
}
