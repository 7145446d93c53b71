import { hasStoredRoutes } from '../network/specialRoutes';
import { journeyAnswerKey } from '../platform/settings';
import { applyLocale } from '../platform/texts/appText';
import { ReadError } from '../records/errors';
import { loadRoutesAndTexts } from '../services/actions/resources';
import { returnPath } from '../services/session/dependencies';
import { connectToBackend } from './connection';
import { createErrorPage } from './errorPage';
import { registerServiceWorker } from './registerServiceWorker';

/** The first page comes first; after so many milliseconds there is time to keep the app for times without a network. */
const serviceWorkerDelayMs = 3000;

/**
 * What the app itself finds wrong says so in a sentence, and ten lines of a stack after each would hide the next one. Only of
 * other errors they are needed. Chrome prints an error without the place in a document that it names.
 */
function omitNeedlessStack(error: unknown): unknown {
  if (error instanceof ReadError) return error.stack;
  const isOwn =
    error instanceof Error && error.name === 'Error' && typeof omitNeedlessStack(error.cause ?? '') === 'string';
  return isOwn ? String(error) : error;
}
const report = (error: unknown) => console.error(omitNeedlessStack(error));

// A worker compiles this file for the next start, and has no screen.
if ('document' in self) start().catch(showFailure);

/** While a part of the app is still on its way, the one before it asks the backend for what it can. */
async function start(): Promise<void> {
  const connection = connectToBackend(report, (...event) => void creation.then(({ track }) => track(...event), report));
  // It reads in many short steps, and each would wait for the code that just begins to run.
  const later = <T>(load: () => Promise<T>) => connection.storedDataLoaded.then(load);
  // A poor connection is for the first of them first.
  const [parts, opening, drawing] = [
    later(() => import('./createApp')),
    later(() => import('./firstPage')),
    later(() => import('./screen')),
  ];
  applyLocale(connection.device).catch(report);
  const { store } = connection.device;
  // Whoever comes back from signing in is a stranger for a moment still.
  const isBack = location.pathname === returnPath || store.read(journeyAnswerKey) !== undefined;
  const resources = isBack || hasStoredRoutes(store) ? undefined : loadRoutesAndTexts(connection);
  const creation = parts.then(({ createApp }) => createApp(connection));
  const [app, { restoreOrOpenFirstPage }] = await Promise.all([creation, opening]);
  const [{ renderApp }] = await Promise.all([drawing, restoreOrOpenFirstPage(app, resources)]);
  await renderApp(app, showFailure);
  removeSplash();
  if ('serviceWorker' in navigator) setTimeout(() => registerServiceWorker().catch(report), serviceWorkerDelayMs);
  const { startServicesAfterFirstPage } = await import('../services/start/afterFirstPage');
  startServicesAfterFirstPage(app);
}

/** The page itself listens for errors, and asks for a newer app. */
function showFailure(error: unknown): void {
  reportError(error);
  document.getElementById('app')?.replaceChildren(createErrorPage());
  removeSplash();
}

function removeSplash(): void {
  document.getElementById('splash')?.remove();
}
