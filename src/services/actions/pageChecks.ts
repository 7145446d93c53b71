import { specialRoutes } from '../navigation/specialRoutes';
import { clearSession } from '../session/signOut';
import type { AppParts } from './handler';
import { loadResources } from './resources';

/** What is due once a certain page has loaded. The checks start in this order, and the page waits for none. */
const checks: readonly ((path: string, app: AppParts) => Promise<void>)[] = [forgetDeletedUser];

export function runPageChecks(path: string, app: AppParts): void {
  for (const check of checks) check(path, app).catch(app.report);
}

async function forgetDeletedUser(path: string, app: AppParts): Promise<void> {
  if (path !== specialRoutes(app.device.store).userDeleted) return;
  await clearSession(app);
  await loadResources(app);
}
