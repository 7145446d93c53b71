/** Runs something while the app is in front: at once, or when the shopper is back. The result calls it off. */
export function whenInFront(run: () => void): () => void {
  const look = () => {
    if (document.hidden) return;
    end();
    run();
  };
  const end = () => document.removeEventListener('visibilitychange', look);
  document.addEventListener('visibilitychange', look);
  look();
  return end;
}
