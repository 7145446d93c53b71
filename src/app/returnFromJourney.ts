import { itemCall } from '../engine/actions/call';
import type { ActionItem } from '../engine/actions/response';
import type { AppParts } from '../services/actions/handler';
import { followResult } from '../services/actions/results';
import { goOn, takeUpJourney } from '../services/session/journeyReturn';

/** So long the pages wait for the journey's end, in milliseconds. Then they open without it. */
const patience = 5000;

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
  const late = new Promise<false>((resolve) => setTimeout(resolve, patience, false));
  const isInTime = await Promise.race([returned.result.then(() => true), late]);
  return async () => {
    const result = await goOn(returned, app, isInTime);
    const { parameters } = returned.journey;
    const call = itemCall({ action: 'action:open_oauth_journey', type: '', parameters }, app.engine.states);
    // The pages have just been loaded.
    await followResult({ result: { ...result, reload: false }, call, page: app.navigation.current?.id ?? '' }, app);
    for (const action of later) app.runOnPage(action);
  };
}
