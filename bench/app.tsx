import { createRoot } from 'react-dom/client';
import { AppView } from '../src/app/AppView';
import { createBaseServices } from '../src/app/baseServices';
import { createApp } from '../src/app/createApp';
import { loadResources } from '../src/services/actions/resources';

/** The body of each page, by its path. */
type PageBodies = Readonly<Record<string, readonly unknown[]>>;

/** Opens the real app with a simulated backend that responds at once. */
export async function openApp(pages: PageBodies, firstPath: string) {
  mockFetch(pages, createConfiguration(Object.keys(pages), firstPath));
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  const report = (error: unknown) => {
    throw error;
  };
  const app = createApp(createBaseServices(report));
  root.render(<AppView app={app} />);
  await loadResources(app);
  app.navigation.openPageUnlessJustOpened({ path: firstPath, address: firstPath, parameters: {} });
  return {
    app,
    element,
    close() {
      root.unmount();
      element.remove();
    },
  };
}

/** The settings that contain the path of a page. The simulated shop uses its first page for all of them. */
const pageSettings = [
  'initialPrivate',
  'initialPublic',
  'initialPublicConfig',
  'reauthRoute',
  'offlineData',
  'onboardingRoute',
];

function createConfiguration(paths: readonly string[], firstPath: string): object {
  const routes = paths.map((path) => {
    const processedUrl = location.origin + path;
    return { url: path, path, private: false, type: 'core', processedUrl };
  });
  const preferences = { 'persistent:track_permission': 'disabled' };
  return { routes, preferences, ...Object.fromEntries(pageSettings.map((name) => [name, firstPath])) };
}

/** Replaces `fetch` by a simulated backend. Only requests for files, such as code, still reach the server. */
function mockFetch(pages: PageBodies, configuration: object): void {
  // Creates the JSON texts now, so that the measurements don't include the time for creating them.
  const pageTexts = new Map(
    Object.entries(pages).map(([path, body]) => [path, JSON.stringify({ render: [{ type: 'page', body }] })]),
  );
  const fetchFile = globalThis.fetch;
  globalThis.fetch = async (request, options) => {
    const { pathname } = new URL(String(request), location.href);
    const pageText = pageTexts.get(pathname);
    if (pageText) return new Response(pageText, { headers: { 'content-type': 'application/json' } });
    if (pathname === '/api/flags') return Response.json({ auth: {} });
    // Apart from pages and feature flags, the app only requests its configuration from the backend.
    if (pathname.startsWith('/api/')) return Response.json({ action: { save: configuration } });
    return fetchFile(request, options);
  };
}
