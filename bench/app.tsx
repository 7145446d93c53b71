import { createRoot } from 'react-dom/client';
import { AppView } from '../src/app/AppView';
import { createBaseServices } from '../src/app/baseServices';
import { createApp } from '../src/app/createApp';
import { loadRoutesAndTexts } from '../src/services/actions/resources';

/**
 * Opens the real app with a simulated backend that responds at once. `pages` contains the body of each page by its
 * path.
 */
export async function openAppWithPages(pages: Readonly<Record<string, readonly unknown[]>>, firstPath: string) {
  const routes = Object.keys(pages).map((path) => {
    const processedUrl = location.origin + path;
    return { url: path, path, private: false, type: 'core', processedUrl };
  });
  const special = [
    'initialPrivate',
    'initialPublic',
    'initialPublicConfig',
    'reauthRoute',
    'offlineData',
    'onboardingRoute',
  ];
  const preferences = { 'persistent:track_permission': 'disabled' };
  const configuration = { routes, preferences, ...Object.fromEntries(special.map((name) => [name, firstPath])) };
  const answers = new Map(
    Object.entries(pages).map(([path, body]) => [path, JSON.stringify({ render: [{ type: 'page', body }] })]),
  );
  const fetchFiles = globalThis.fetch;
  globalThis.fetch = async (request, options) => {
    const { pathname } = new URL(String(request), location.href);
    if (pathname === '/api/flags') return Response.json({ auth: {} });
    const page = answers.get(pathname);
    if (!page && !pathname.startsWith('/api/')) return fetchFiles(request, options);
    return new Response(page ?? JSON.stringify({ action: { save: configuration } }), {
      headers: { 'content-type': 'application/json' },
    });
  };

  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  const report = (error: unknown) => {
    throw error;
  };
  const app = createApp(createBaseServices(report, () => {}));
  root.render(<AppView app={app} />);
  await loadRoutesAndTexts(app);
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
