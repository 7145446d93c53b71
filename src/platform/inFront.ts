/**
 * Runs something once the app has been in front for so many milliseconds on end: whoever comes back from another app has
 * missed nothing. The result calls it off.
 */
export function whenInFront(run: () => void, milliseconds = 0): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    clearTimeout(timer);
    if (document.hidden) return;
    if (milliseconds > 0) timer = setTimeout(finish, milliseconds);
    else finish();
  };
  const end = () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', look);
  };
  const finish = () => {
    end();
    run();
  };
  document.addEventListener('visibilitychange', look);
  look();
  return end;
}
