const waiting = new Map<string, Promise<unknown>>();

/**
 * Runs a task while no other task with the same lock name is running, in any tab. Without support for locks, only this
 * tab is considered.
 */
export function withLock<T>(lockName: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(lockName, task) as Promise<T>;
  const before = waiting.get(lockName) ?? Promise.resolve();
  const running = before.then(task, task);
  waiting.set(lockName, running);
  return running;
}
