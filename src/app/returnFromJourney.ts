import { itemCall } from '../engine/actions/call';
import type { ActionItem } from '../engine/actions/response';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { followResult } from '../services/actions/results';
import type { AppParts } from '../services/parts';
import { goOn, takeUpJourney } from '../services/session/journeyReturn';
import { waitNoLonger } from '../services/start/onboarding';

/**
 * Ends the journey from which the shopper comes back to a page that the browser has not kept. What it gives does what is
 * left to do, once pages are open.
 */
export async function returnFromJourney(app: AppParts): Promise<(() => Promise<void>) | undefined> {
  const later: ActionItem[] = [];
  const returned = takeUpJourney({ ...app, runOnPage: (action) => later.push(action) });
  if (!returned) return undefined;
  // They were only away to sign in.
  app.life.hasJustOpened = false;
  const isNew = (await withTimeout(returned.result, timeLimits.signIn)) !== undefined;
  if (!isNew) waitNoLonger(app);
  return async () => {
    const result = await goOn(returned, app, isNew);
    const { parameters } = returned.journey;
    const call = itemCall({ action: 'action:open_oauth_journey', type: '', parameters }, app.engine.states);
    // The pages have just been loaded.
    await followResult({ result: { ...result, reload: false }, call, page: app.navigation.current?.id ?? '' }, app);
    for (const action of later) app.runOnPage(action);
  };
}
