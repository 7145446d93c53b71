import { createRoot } from 'react-dom/client';
import { expect, vi } from 'vitest';
import { isInHistory } from '../services/navigation/navigation';
import { AppView } from './AppView';
import { connectToBackend } from './connection';
import { createApp } from './createApp';
import { restoreOrOpenFirstPage } from './firstPage';

/** What every start asks the backend for, whichever page it opens. */
export const startRequests = ['/daz-uvuzudiz/config/core', '/flags'];

const paths = ['/home', '/product', '/cart', '/delete'];

/** What a backend tells the app about itself: its pages, the first of them for everybody. */
export function configuration(backend: string) {
  const special = ['initialPrivate', 'initialPublic', 'initialPublicConfig', 'reauthRoute', 'onboardingRoute'];
  return {
    ...Object.fromEntries(special.map((key) => [key, '/home'])),
    // No route has it. An app fetches its offline page seconds after its start, which may be in the next test.
    offlineData: '/offline',
    routes: paths.map((path) => ({ path, processedUrl: `${backend}${path}`, url: '', private: false, type: 'core' })),
    preferences: { 'persistent:track_permission': 'disabled' },
    availableCountries: ['CO'],
    availableLanguages: ['es-CO'],
  };
}

type Answer = Response | Promise<Response>;

/**
 * The whole app, opened at an address as somebody's phone opens it. Its backend has empty pages; `answers` gives
 * others, by their paths at the backend or by whole addresses of other hosts.
 */
export async function startApp(link: string, answers: Readonly<Record<string, () => Answer>> = {}) {
  const here = location.href;
  const backend = `${location.origin}/api`;
  const requests: Request[] = [];
  const { fetch: realFetch } = window;
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    const request = new Request(address, init);
    // The app's own texts are files of the app, and nothing that a backend sends.
    if (request.url.startsWith(location.origin + import.meta.env.TRANSLATIONS)) return realFetch(request);
    requests.push(request);
    const [url = ''] = request.url.split('#');
    const answer = answers[url.replace(backend, '')];
    if (answer) return answer();
    const save = request.url === backend + startRequests[0] ? configuration(backend) : undefined;
    return Response.json({ render: [{ type: 'page', body: [] }], action: { save } });
  });
  const listening = vi.spyOn(window, 'addEventListener');
  history.replaceState(null, '', link);
  // The app would begin with the page of the test before.
  localStorage.removeItem('last_first_page');
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const reported = vi.fn();
  const connection = connectToBackend(reported, (...event) => app.track(...event));
  const app = createApp(connection);
  root.render(<AppView app={app} />);
  await restoreOrOpenFirstPage(app);
  return {
    ...app,
    element,
    requests,
    /** Gets all that the app reports. */
    reported,
    async close() {
      // A browser that is still on its way back would arrive in the next test.
      await expect.poll(() => idsOf(history.state.steps)).toBe(idsOf(app.navigation.entries.filter(isInHistory)));
      root.unmount();
      element.remove();
      fetch.mockRestore();
      // What it still does changes the address no more, and the way back is for the next app.
      Object.defineProperty(app.navigation, 'entries', { value: [] });
      for (const [event, listener] of listening.mock.calls) window.removeEventListener(event, listener);
      listening.mockRestore();
      history.replaceState(null, '', here);
    },
  };
}

function idsOf(steps: readonly { readonly id: string }[]): string {
  return steps.map(({ id }) => id).join();
}
