const waiting = new Map<string, Promise<unknown>>();

/** Runs the task while no other with this name runs, in any tab. Where the browser has no locks, in this tab. */
export function withLock<T>(lockName: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(lockName, task) as Promise<T>;
  const before = waiting.get(lockName) ?? Promise.resolve();
  const running = before.then(task, task);
  waiting.set(lockName, running);
  return running;
}
