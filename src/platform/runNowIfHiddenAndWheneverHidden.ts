/**
 * Calls `run` each time that the app goes to the background, and immediately if it is there already. Returns a function
 * that unsubscribes.
 */
export function runNowIfHiddenAndWheneverHidden(run: () => void): () => void {
  const check = () => {
    if (document.hidden) run();
  };
  // Capturing listeners are called before all others. So the request that `run` sends goes out before those of other
  // listeners, which may contain a newer value of the same control.
  document.addEventListener('visibilitychange', check, { capture: true });
  check();
  return () => document.removeEventListener('visibilitychange', check, { capture: true });
}
