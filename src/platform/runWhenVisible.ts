/**
 * Calls `run` after the app has been visible for `visibleForMs` without a break. Returns a function that cancels the
 * call.
 */
export function runWhenVisible(run: () => void, visibleForMs = 0): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const check = () => {
    clearTimeout(timer);
    if (document.hidden) return;
    if (visibleForMs > 0) timer = setTimeout(finish, visibleForMs);
    else finish();
  };
  const cancel = () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', check);
  };
  const finish = () => {
    cancel();
    run();
  };
  document.addEventListener('visibilitychange', check);
  check();
  return cancel;
}
