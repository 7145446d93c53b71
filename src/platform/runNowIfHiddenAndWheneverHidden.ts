/**
 * Calls `run` each time that the app goes to the background, and immediately if it is there already. Returns a function
 * that unsubscribes.
 */
export function runNowIfHiddenAndWheneverHidden(run: () => void): () => void {
  const check = () => {
    if (document.hidden) run();
  };
  // Capturing listeners run first, so the request from `run` is sent before the requests of other listeners. Those may
  // contain a newer value of the same control, which must arrive last.
  document.addEventListener('visibilitychange', check, { capture: true });
  check();
  return () => document.removeEventListener('visibilitychange', check, { capture: true });
}
