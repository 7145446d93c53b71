import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Starts a browser with a new profile on disk, which is deleted when the browser closes. With a profile on disk, the
 * browser keeps compiled code between two visits, as browsers on phones do.
 *
 * This file controls the browser directly instead of through Playwright, because Playwright watches the network, and
 * then each script starts three times slower.
 */
export function startHeadlessBrowserWithNewProfile(executablePath) {
  const profile = mkdtempSync(join(tmpdir(), 'phone-'));
  const options = ['--headless', '--no-sandbox', '--no-first-run', `--user-data-dir=${profile}`];
  // Because of `--remote-debugging-pipe`, the browser reads commands from stream 3 and writes responses to
  // stream 4.
  const stdio = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'];
  const browser = spawn(executablePath, [...options, '--remote-debugging-pipe', 'about:blank'], { stdio });
  const call = connectToDevTools(browser.stdio[3], browser.stdio[4]);
  return {
    async openPage({ width, height }) {
      const { targetId } = await call('Target.createTarget', { url: 'about:blank' });
      const { sessionId } = await call('Target.attachToTarget', { targetId, flatten: true });
      const send = (method, params) => call(method, params, sessionId);
      await send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
      await send('Page.enable');
      return {
        /**
         * Runs a function in the page, and returns its result. The page only receives the text of the function, so the
         * function can't use variables of this file.
         */
        async evaluate(run) {
          const expression = `(${run})()`;
          const { result } = await send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
          return result.value;
        },
        /** Runs a function in the page that is opened next, before the page's own scripts. */
        runOnNextPage: (run, ...values) =>
          send('Page.addScriptToEvaluateOnNewDocument', { source: `(${run})(...${JSON.stringify(values)})` }),
        /** Makes the processor slower by a factor, such as 6. The factor 1 means normal speed. */
        slowDownProcessor: (factor) => send('Emulation.setCPUThrottlingRate', { rate: factor }),
        navigate: (url) => send('Page.navigate', { url }),
        close: () => call('Target.closeTarget', { targetId }),
      };
    },
    async close() {
      const end = new Promise((resolve) => browser.once('exit', resolve));
      call('Browser.close');
      await end;
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Returns a function that calls a method of the browser's developer tools and waits for the result. */
function connectToDevTools(commands, responses) {
  const callbacks = new Map();
  let callCount = 0;
  let incompleteMessage = '';
  responses.setEncoding('utf8').on('data', (data) => {
    // Messages end with a zero byte, and one message can arrive in several parts.
    const messages = (incompleteMessage + data).split('\0');
    incompleteMessage = messages.pop();
    for (const { id, result } of messages.map(JSON.parse)) callbacks.get(id)?.(result);
  });
  return (method, params, sessionId) =>
    new Promise((resolve) => {
      const id = ++callCount;
      callbacks.set(id, resolve);
      commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
}
