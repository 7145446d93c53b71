import type { Resolved } from '../../engine/nodes/resolveProperties';
import { delay } from '../../platform/timeLimits';
import type { WebViewScript } from './definitions';

/** What a script finds on the page; nothing on a page that can't be looked into. */
type EvaluateScript = (script: string) => Promise<string> | undefined;

/** Looks for what a document wants to know of a web page, and runs the actions that it ties to that. */
export async function runScriptWithActions(
  script: Resolved<WebViewScript>,
  evaluate: EvaluateScript,
  signal: AbortSignal,
): Promise<void> {
  const { toFind, loop = false, loopWaitMs = 800 } = script;
  const isRepeated = loop && toFind !== undefined;
  let isFound = toFind === undefined;
  try {
    do {
      if (isRepeated) await delay(loopWaitMs);
      if (signal.aborted) return;
      const found = await evaluate(script.jsVanillaCode);
      // The shopper may come back from a page of others, such as a bank's.
      if (found === undefined && !isRepeated)
        throw new Error("The script can't be checked: the page has another origin than the app.");
      isFound ||= found?.replaceAll('"', '') === toFind;
    } while (isRepeated && !isFound);
    if (signal.aborted) return;
    script.alwaysExecute?.();
    if (toFind !== undefined) (isFound ? script.whenFind : script.whenNotFind)?.();
  } catch {
    if (!signal.aborted) script.onError?.();
    return;
  }
  if (isFound && script.then) await runScriptWithActions(script.then, evaluate, signal);
}
