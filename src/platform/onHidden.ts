/**
 * Calls `run` each time that the app goes to the background, and immediately if it is there already. Returns a function
 * that unsubscribes.
 */
export function runWheneverHiddenIncludingNow(run: () => void): () => void {
  const check = () => {
    if (document.hidden) run();
  };
  // Capturing listeners run first, so `run` sends its request before the other listeners send theirs. The later
  // requests may contain a newer value of the same input, and the newest value must reach the backend last.
  document.addEventListener('visibilitychange', check, { capture: true });
  check();
  return () => document.removeEventListener('visibilitychange', check, { capture: true });
}
