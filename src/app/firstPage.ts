import { buildSettings } from '../platform/buildSettings';
import { randomId } from '../platform/randomId';
import { storedLocale, storeLocale } from '../platform/settings';
import { loadResources } from '../services/actions/resources';
import { readLink } from '../services/navigation/address';
import type { OpenPage } from '../services/navigation/navigation';
import { isOpenToLinks, startRoute } from '../services/navigation/specialRoutes';
import { applyLocale } from '../services/texts/ownText';
import { BrowserHistory } from './browserHistory';
import type { App } from './createApp';

/** So long the start waits for the backend, in milliseconds: an app that has been here before knows enough to go on. */
const patience = { known: 1000, new: 15_000 };

/** Opens what the browser's address names: what was open before a reload, a page over the first one, or the first. */
export async function openFirstPage(app: App): Promise<void> {
  const { navigation } = app;
  const { store } = app.device;
  const { language, country } = storedLocale(store);
  if (!language || !country) storeLocale(store, buildSettings().firstLocale);
  applyLocale(app.device).catch(app.report);
  // People sign in on pages of the authorization server, which sends them back to this address.
  const isReturn = location.pathname === '/oauth/redirect';
  const returned = isReturn ? await (await import('./returnFromJourney')).returnFromJourney(app) : undefined;
  const limit = patience[store.read('public_route') ? 'known' : 'new'];
  // The first page is asked for as the sections want it, but it never waits long for them.
  const sections = Promise.race([app.sections.refresh(), wait(patience.known)]);
  await Promise.race([Promise.all([loadResources(app), sections]), wait(limit)]);

  const history = new BrowserHistory(navigation, window);
  if (returned) returned.openPages();
  else if (!history.restore()) {
    const first = startRoute(store);
    const { pathname, search } = location;
    const isOwnPage = pathname !== '/' && pathname !== first && isOpenToLinks(pathname, store);
    const wanted = isOwnPage ? [first, pathname + search] : [first + search];
    navigation.show(wanted.map(openPage));
  }
  history.connect();
  returned?.goOn();
}

function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

function openPage(target: string): OpenPage {
  const { path, address, query } = readLink(target);
  return { id: randomId(), path, address, parameters: query, valid: true };
}
