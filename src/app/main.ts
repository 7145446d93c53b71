import { hasStoredAllStartPagePaths } from '../network/specialRoutes';
import { signInResponseKey } from '../platform/settings';
import { switchToStoredLanguageOrEnglish } from '../platform/texts/appText';
import { ReadError } from '../records/errors';
import { loadResources } from '../services/actions/resources';
import { returnPath } from '../services/session/dependencies';
import { type BaseServices, createBaseServices } from './baseServices';
import type { App } from './createApp';
import { createErrorPageWithReloadButton } from './errorPage';
import { enableOfflineStartAndUpdates, unregisterServiceWorkers } from './registerServiceWorker';

/**
 * How long to wait after the first page before registering the service worker, which then downloads the whole app. An
 * earlier download would slow down the pictures of the page.
 */
const serviceWorkerDelayMs = 3000;

/**
 * Returns what to print in the console for an error. The app's own errors explain the problem in one sentence, so they
 * are printed without their stack: ten lines of stack would hide the next error. Other errors keep their stack.
 */
function formatErrorForConsole(error: unknown): unknown {
  // When Chrome logs a `ReadError` object, it leaves out the error's position in the document. The stack includes the
  // position, so the stack is logged instead.
  if (error instanceof ReadError) return error.stack;
  const isFromApp =
    error instanceof Error && error.name === 'Error' && typeof formatErrorForConsole(error.cause ?? '') === 'string';
  return isFromApp ? String(error) : error;
}
const report = (error: unknown) => console.error(formatErrorForConsole(error));

// `registerServiceWorker.ts` also runs this file in a worker, so that the browser compiles and caches its code. A
// worker has no document.
if ('document' in self) startApp().catch(handleFatalError);

/**
 * Starts the app. Its parts are loaded one after the other, and each sends its requests while the next part is still
 * loading.
 */
async function startApp(): Promise<void> {
  // The first script contains only the services that send requests. If they can predict which page opens first, they
  // request that page at once, while the other scripts are still loading.
  const baseServices = createBaseServices(report);
  const { appCode, firstPageCode, screenCode } = loadOtherScriptsAfter(baseServices.storedDataLoaded);
  // The texts and routes are needed soon. `baseServices` is enough to load them, so the loading starts before the app
  // is created.
  switchToStoredLanguageOrEnglish(baseServices.device).catch(report);
  const resources = loadMissingResources(baseServices);

  const app = (await appCode).createApp(baseServices);
  const { finishAnySignInAndOpenPages } = await firstPageCode;
  // The pages open and request their content while `screenCode`, which draws them, is still loading.
  const [screen] = await Promise.all([screenCode, finishAnySignInAndOpenPages(app, resources)]);
  screen.registerFirstPageComponents(app);
  screen.listenToScreenEvents();
  await screen.renderFirstPageBehindLogo(app, handleFatalError);
  removeSplash();
  await startBackgroundServices(app);
}

/** Starts the services that would slow down the first page if they were started earlier. */
async function startBackgroundServices(app: App): Promise<void> {
  const setUpServiceWorker = import.meta.env.DEV ? unregisterServiceWorkers : enableOfflineStartAndUpdates;
  if ('serviceWorker' in navigator) setTimeout(() => setUpServiceWorker().catch(report), serviceWorkerDelayMs);
  const { startBackgroundTasks } = await import('../services/start/afterFirstPage');
  app.lifecycle.markFirstPageShown();
  startBackgroundTasks(app);
}

/**
 * Loads the other parts of the app in the order in which the app needs them, so that a slow connection loads the most
 * urgent part first. Waits for `storedDataLoaded`, because running new code would delay the reading of stored data.
 */
function loadOtherScriptsAfter(storedDataLoaded: Promise<unknown>) {
  return {
    appCode: storedDataLoaded.then(() => import('./createApp')),
    firstPageCode: storedDataLoaded.then(() => import('./firstPage')),
    screenCode: storedDataLoaded.then(() => import('./screen')),
  };
}

/**
 * Requests the routes and texts of the shop. Returns undefined if the app already has routes, or if the shopper comes
 * back from the sign-in server: the routes then depend on the access tokens, which haven't been fetched yet.
 */
function loadMissingResources(baseServices: BaseServices): Promise<unknown> | undefined {
  const { store } = baseServices.device;
  const isBackFromSignIn = location.pathname === returnPath || store.read(signInResponseKey) !== undefined;
  return isBackFromSignIn || hasStoredAllStartPagePaths(store) ? undefined : loadResources(baseServices);
}

/**
 * Shows an error page. The error is passed to the browser's `reportError`, because the listener in `index.html` then
 * looks for a newer version of the app.
 */
function handleFatalError(error: unknown): void {
  reportError(error);
  document.getElementById('app')?.replaceChildren(createErrorPageWithReloadButton());
  removeSplash();
}

function removeSplash(): void {
  document.getElementById('splash')?.remove();
}
