import { itemCall } from '../engine/actions/call';
import type { ActionItem } from '../engine/actions/response';
import { randomId } from '../platform/randomId';
import { followResult } from '../services/actions/results';
import { takeUpJourney } from '../services/session/journey';
import type { App } from './createApp';

interface Return {
  /** Opens the pages from which the shopper has left. What the journey has opened stays above them. */
  openPages(): void;
  /** Does what the journey's end asks for. It needs open pages. */
  goOn(): void;
}

/** Ends the journey that has led to this address; undefined when none has. */
export async function returnFromJourney(app: App): Promise<Return | undefined> {
  const address = new URL(location.href);
  // The code in it is for nobody else.
  history.replaceState(null, '', '/');
  const later: ActionItem[] = [];
  const returned = await takeUpJourney(address, { ...app, runOnPage: (action) => later.push(action) });
  if (!returned || returned.journey.pages.length === 0) return undefined;

  const { journey, result } = returned;
  const { navigation, engine } = app;
  const pages = journey.pages.map((page) => ({ ...page, id: randomId(), valid: true }));
  return {
    openPages: () => navigation.show([...pages, ...navigation.entries]),
    goOn() {
      const call = itemCall(
        { action: 'action:open_oauth_journey', type: '', parameters: journey.parameters },
        engine.states,
      );
      // The pages are only just loading, with the new tokens.
      const isHere = result.goTo === pages.at(-1)?.address;
      const rest = { ...result, reload: false, goTo: isHere ? undefined : result.goTo };
      void followResult({ result: rest, call, page: pages.at(-1)?.id ?? '' }, app);
      for (const action of later) app.runOnPage(action);
    },
  };
}
