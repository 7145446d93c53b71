import type { Resolved } from '../../engine/nodes/resolveProperties';
import { delay } from '../../platform/timeLimits';
import type { WebViewScript } from './definitions';

/**
 * Runs a script on the web page and returns its result. Returns undefined if the browser doesn't allow this, because
 * the page has another origin than the app.
 */
type EvaluateScript = (script: string) => Promise<string> | undefined;

/** Runs the script of a web view, and then the actions that the document has for its result. */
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
      const result = await evaluate(script.jsVanillaCode);
      // A repeated script doesn't fail here. The page of a bank has another origin, for example, but the shopper will
      // return from it.
      if (result === undefined && !isRepeated)
        throw new Error("The script can't be checked: the page has another origin than the app.");
      isFound ||= result?.replaceAll('"', '') === toFind;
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
