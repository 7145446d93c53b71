import { createRoot } from 'react-dom/client';
import { expect, vi } from 'vitest';
import { isClosedByBackButton } from '../services/navigation/navigation';
import { AppView } from './AppView';
import { createBaseServices } from './baseServices';
import { createApp } from './createApp';
import { finishAnySignInAndOpenPages } from './firstPage';

/** The requests that the app sends at every start, whichever page it opens. */
export const startRequests = ['/daz-uvuzudiz/config/core', '/flags'];

const paths = ['/home', '/product', '/cart', '/delete'];

/** Returns the configuration that a backend sends. Its first page is "/home", for all shoppers. */
export function configuration(backend: string) {
  const special = ['initialPrivate', 'initialPublic', 'initialPublicConfig', 'reauthRoute', 'onboardingRoute'];
  return {
    ...Object.fromEntries(special.map((key) => [key, '/home'])),
    // No route has this path. Otherwise the app would load its offline page some seconds after the start, and maybe
    // during the next test.
    offlineData: '/offline',
    routes: paths.map((path) => ({ path, processedUrl: `${backend}${path}`, url: '', private: false, type: 'core' })),
    preferences: { 'persistent:track_permission': 'disabled' },
    availableCountries: ['CO'],
    availableLanguages: ['es-CO'],
  };
}

type Answer = Response | Promise<Response>;

/**
 * Starts the whole app at an address, as on a shopper's phone. The backend returns empty pages. `answers` has other
 * responses, by their paths on the backend or by their full URLs on other hosts.
 */
export async function startApp(link: string, responses: Readonly<Record<string, () => Answer>> = {}) {
  const previousUrl = location.href;
  const backend = `${location.origin}/api`;
  const requests: Request[] = [];
  const { fetch: browserFetch } = window;
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    const request = new Request(address, init);
    // The app's texts are files of the app, and are not sent by a backend.
    if (request.url.startsWith(location.origin + import.meta.env.TRANSLATIONS)) return browserFetch(request);
    requests.push(request);
    const [url = ''] = request.url.split('#');
    const response = responses[url.replace(backend, '')];
    if (response) return response();
    const save = request.url === backend + startRequests[0] ? configuration(backend) : undefined;
    return Response.json({ render: [{ type: 'page', body: [] }], action: { save } });
  });
  const listening = vi.spyOn(window, 'addEventListener');
  history.replaceState(null, '', link);
  // Otherwise the app would begin with the first page of the previous test.
  localStorage.removeItem('last_first_page');
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const reported = vi.fn();
  const baseServices = createBaseServices(reported);
  const app = createApp(baseServices);
  root.render(<AppView app={app} />);
  await finishAnySignInAndOpenPages(app);
  return {
    ...app,
    element,
    requests,
    /** Called with each error that the app reports. */
    reported,
    async close() {
      // Waits until the browser has finished going back. Otherwise it would arrive during the next test.
      await expect
        .poll(() => idsOf(history.state.steps))
        .toBe(idsOf(app.navigation.stack.filter(isClosedByBackButton)));
      root.unmount();
      element.remove();
      fetch.mockRestore();
      // Without entries, the closed app no longer changes the browser's address during the next test.
      Object.defineProperty(app.navigation, 'stack', { value: [] });
      for (const [event, listener] of listening.mock.calls) window.removeEventListener(event, listener);
      listening.mockRestore();
      history.replaceState(null, '', previousUrl);
    },
  };
}

function idsOf(steps: readonly { readonly id: string }[]): string {
  return steps.map(({ id }) => id).join();
}
