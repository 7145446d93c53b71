import type { Resolved } from '../../engine/nodes/resolveProperties';
import { delay } from '../../platform/timeLimits';
import type { WebViewScript } from './definitions';

/**
 * Runs a script on the web page and returns its result. Returns undefined if the page has another origin than the app,
 * because browsers don't allow such scripts.
 */
type EvaluateScript = (script: string) => Promise<string> | undefined;

/**
 * Runs a script of a web view, and then the actions that the document defines for its result. If the result is the
 * expected text (`toFind`), the next script (`then`) runs in the same way.
 */
export async function runScriptChainWithResultActions(
  script: Resolved<WebViewScript>,
  evaluate: EvaluateScript,
  signal: AbortSignal,
): Promise<void> {
  if (signal.aborted) return;
  try {
    const isRepeated = script.loop && script.toFind !== undefined;
    const isFound = await (isRepeated
      ? runUntilFound(script, evaluate, signal)
      : runOnceAndCheckResult(script, evaluate));
    if (signal.aborted) return;
    script.alwaysExecute?.();
    const resultAction = isFound ? script.whenFind : script.whenNotFind;
    if (script.toFind !== undefined) resultAction?.();
    if (isFound && script.then) await runScriptChainWithResultActions(script.then, evaluate, signal);
  } catch {
    if (!signal.aborted) script.onError?.();
  }
}

/** Returns whether the result of the script is the text `toFind`. Without `toFind`, any result counts as found. */
async function runOnceAndCheckResult(
  { jsVanillaCode, toFind }: Resolved<WebViewScript>,
  evaluate: EvaluateScript,
): Promise<boolean> {
  const result = await evaluate(jsVanillaCode);
  if (result === undefined) throw new Error("The script can't be checked: the page has another origin than the app.");
  return toFind === undefined || withoutQuotes(result) === toFind;
}

/**
 * Runs the script again and again until its result is the text `toFind`. Returns false if the signal is aborted first.
 */
async function runUntilFound(
  { jsVanillaCode, toFind, loopWaitMs = 800 }: Resolved<WebViewScript>,
  evaluate: EvaluateScript,
  signal: AbortSignal,
): Promise<boolean> {
  while (!signal.aborted) {
    await delay(loopWaitMs);
    if (signal.aborted) break;
    // There is no result while the shopper is on a page with another origin, such as that of a bank. The loop
    // continues, because they may come back.
    const result = await evaluate(jsVanillaCode);
    if (result !== undefined && withoutQuotes(result) === toFind) return true;
  }
  return false;
}

function withoutQuotes(text: string): string {
  return text.replaceAll('"', '');
}
