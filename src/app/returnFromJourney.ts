import { itemCall } from '../engine/actions/call';
import type { ActionItem } from '../engine/actions/response';
import { randomId } from '../platform/randomId';
import { followResult } from '../services/actions/results';
import { takeUpJourney } from '../services/session/journey';
import type { App } from './createApp';

/** So long the pages wait for the journey's end, in milliseconds. Then they open without it, and load again later. */
const patience = 5000;

interface Return {
  /** Opens the pages from which the shopper has left. What the journey has opened stays above them. */
  openPages(): void;
  /** Does what the journey's end asks for. It needs open pages. */
  goOn(): Promise<void>;
}

/** Ends the journey that has led to this address; undefined when none has. */
export async function returnFromJourney(app: App): Promise<Return | undefined> {
  const address = new URL(location.href);
  // The code in it is for nobody else.
  history.replaceState(null, '', '/');
  const later: ActionItem[] = [];
  const returned = takeUpJourney(address, { ...app, runOnPage: (action) => later.push(action) });
  if (!returned || returned.journey.pages.length === 0) return undefined;

  const { journey, result } = returned;
  const { navigation, engine } = app;
  const pages = journey.pages.map((page) => ({ ...page, id: randomId(), valid: true }));
  const { id: page = '', address: here } = pages.at(-1) ?? {};
  const late = new Promise<false>((resolve) => setTimeout(() => resolve(false), patience));
  const isInTime = await Promise.race([result.then(() => true), late]);
  return {
    openPages: () => navigation.show([...pages, ...navigation.entries]),
    async goOn() {
      const { parameters } = journey;
      const call = itemCall({ action: 'action:open_oauth_journey', type: '', parameters }, engine.states);
      const end = await result;
      const isHere = end.goTo === here;
      const goTo = isHere ? undefined : end.goTo;
      // Pages that have come before the tokens are those of a stranger.
      const isOld = !isInTime && !end.failed;
      const reload = isOld && (isHere || end.reload);
      void followResult({ result: { ...end, goTo, reload, invalidateStack: isOld }, call, page }, app);
      for (const action of later) app.runOnPage(action);
    },
  };
}
