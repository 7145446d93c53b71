import { hasStoredSpecialRoutes } from '../network/specialRoutes';
import { journeyAnswerKey } from '../platform/settings';
import { applyLocale } from '../platform/texts/appText';
import { ReadError } from '../records/errors';
import { loadRoutesAndTexts } from '../services/actions/resources';
import { returnPath } from '../services/session/dependencies';
import { createBaseServices } from './baseServices';
import { createErrorPageWithRetryButton } from './errorPage';
import { setUpServiceWorker } from './setUpServiceWorker';

/**
 * How long to wait after the first page before registering the service worker, which then downloads the whole app. Any
 * earlier, it would slow down the page's pictures.
 */
const serviceWorkerDelayMs = 3000;

/**
 * Removes the stack from the app's own errors. They explain a problem in one sentence, and ten lines of stack would
 * hide the next error. Other errors keep their stack. For a `ReadError`, the stack is printed instead of the object,
 * because Chrome would leave out the place in the document.
 */
function omitNeedlessStack(error: unknown): unknown {
  if (error instanceof ReadError) return error.stack;
  const isFromApp =
    error instanceof Error && error.name === 'Error' && typeof omitNeedlessStack(error.cause ?? '') === 'string';
  return isFromApp ? String(error) : error;
}
const report = (error: unknown) => console.error(omitNeedlessStack(error));

// `setUpServiceWorker.ts` also runs this file in a worker, so that the browser compiles and caches its code. A
// worker has no document.
if ('document' in self) start().catch(showFailure);

/**
 * Starts the app. Its parts are loaded one after the other, and each sends its requests while the next part is still
 * loading.
 */
async function start(): Promise<void> {
  // `creation` is defined below, before any response can call this function.
  const baseServices = createBaseServices(
    report,
    (...event) => void creation.then(({ track }) => track(...event), report),
  );
  // Loads more code only after the stored data has been read. Reading the data takes many short steps, and each would
  // have to wait while new code runs.
  const loadLater = <T>(load: () => Promise<T>) => baseServices.storedDataLoaded.then(load);
  // The imports are in the order in which the app needs them, so that a slow connection loads the most urgent one
  // first.
  const loadingCreateApp = loadLater(() => import('./createApp'));
  const loadingFirstPage = loadLater(() => import('./firstPage'));
  const loadingScreen = loadLater(() => import('./screen'));
  applyLocale(baseServices.device).catch(report);
  const { store } = baseServices.device;
  // After a sign-in, the access tokens haven't been fetched yet. The routes are loaded after the tokens, because
  // signed-out shoppers get other routes.
  const isBackFromSignIn = location.pathname === returnPath || store.read(journeyAnswerKey) !== undefined;
  const resources = isBackFromSignIn || hasStoredSpecialRoutes(store) ? undefined : loadRoutesAndTexts(baseServices);
  const creation = loadingCreateApp.then(({ createApp }) => createApp(baseServices));
  const [app, { finishSignInAndRestoreApp }] = await Promise.all([creation, loadingFirstPage]);
  const [{ renderAppWhenReady }] = await Promise.all([loadingScreen, finishSignInAndRestoreApp(app, resources)]);
  await renderAppWhenReady(app, showFailure);
  removeSplash();
  if ('serviceWorker' in navigator) setTimeout(() => setUpServiceWorker().catch(report), serviceWorkerDelayMs);
  const { markFirstPageShownAndStartServices } = await import('../services/start/afterFirstPage');
  markFirstPageShownAndStartServices(app);
}

/**
 * Shows an error page. `reportError` also triggers the listener in `index.html`, which looks for a newer version of the
 * app.
 */
function showFailure(error: unknown): void {
  reportError(error);
  document.getElementById('app')?.replaceChildren(createErrorPageWithRetryButton());
  removeSplash();
}

function removeSplash(): void {
  document.getElementById('splash')?.remove();
}
