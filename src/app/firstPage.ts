import { randomId } from '../platform/randomId';
import { journeyAnswerKey } from '../platform/settings';
import { findPageOrPostpone } from '../services/links/links';
import { type AppAddress, parseUntrustedLink } from '../services/navigation/appAddress';
import type { OpenPage } from '../services/navigation/navigation';
import { returnPath } from '../services/session/dependencies';
import { prepareFirstPage } from '../services/start/prepareFirstPage';
import { readStoredFirstTheme } from '../services/start/storedFirstPage';
import { BrowserHistory } from './browserHistory';
import type { App } from './createApp';
import { resendChangesAndShowMissedMessages } from './unconfirmedChanges';

/** Opens what the browser's address names: what was open before a reload, a page over the first one, or the first. */
export async function restoreOrOpenFirstPage(app: App, resources?: Promise<unknown>): Promise<void> {
  const { navigation } = app;
  const { store } = app.device;
  // Whoever has just signed out was spared the question for consent, until this start.
  store.write('runNextExecution', 'false');
  if (location.pathname === returnPath) await finishSignInRedirect(app);
  const isBack = store.read(journeyAnswerKey) !== undefined;
  const goOn = isBack ? await (await import('./finishSignInAfterReload')).finishSignInAfterReload(app) : undefined;

  const start = await prepareFirstPage(app, resources);
  resendChangesAndShowMissedMessages(app, app.queues, () => app.pages.topPage?.reloadNowOrLater('quietly'));
  const history = new BrowserHistory(navigation, window);
  if (!history.restorePagesAfterReload()) {
    const { href, pathname, search } = location;
    const isPlain = pathname === '/' || pathname === start;
    // A configuration may name something that is no page. It fails as one, and the app starts all the same.
    const isKnown = start.startsWith('/');
    const first = isKnown
      ? parseUntrustedLink(isPlain ? start + search : start)
      : { path: start, address: '/', query: {} };
    const linked = isPlain ? undefined : await findPageOrPostpone(href, app);
    if (isPlain) navigation.mediaSource = first.query.mediaSource;
    const pages = [first, ...(linked ? [linked] : [])].map((page) => createOpenPage(page, readStoredFirstTheme(store)));
    // What the start itself has opened, such as a question for the address, stays above.
    navigation.restoreEntries([...pages, ...navigation.entries]);
  }
  history.startSyncing();
  app.lifecycle.sessionSettled = goOn?.().catch(app.report) ?? Promise.resolve();
}

async function finishSignInRedirect(app: App): Promise<void> {
  const { storeJourneyResponse } = await import('../services/session/storedJourney');
  const address = new URL(location.href);
  // The code in it is for nobody else.
  history.replaceState(null, '', '/');
  await storeJourneyResponse(address, app);
}

function createOpenPage({ path, address, query }: AppAddress, theme: OpenPage['theme']): OpenPage {
  return { id: randomId(), path, address, parameters: query, valid: true, theme };
}
