import { findLostIcons } from '../design/lostIcons';
import { browserKeyValueStore } from '../platform/keyValueStore';
import { beginServices } from '../services/start/afterFirstPage';
import { createApp } from './createApp';
import { showFailedStart } from './failedStart';
import { openFirstPage } from './firstPage';
import { keepApp } from './keepApp';

/** The first page comes first; after so many milliseconds there is time to keep the app for times without a network. */
const calm = 3000;
/** Once the logo shows, it stays for so many milliseconds at least. */
const logoTime = 400;

const report = (error: unknown) => console.error(error);

start().catch(showFailure);

/** The app asks for its first page while the code that draws it is still on its way. */
async function start(): Promise<void> {
  const app = createApp(report);
  const [{ drawApp }] = await Promise.all([import('./screen'), openFirstPage(app)]);
  await drawApp(app, showFailure);
  await logoSeen();
  endSplash();
  findLostIcons();
  beginServices(app);
}

/** An app that is ready before its logo doesn't wait for it. */
async function logoSeen(): Promise<void> {
  const [shown] = performance.getEntriesByName('first-contentful-paint');
  if (shown) await new Promise((resolve) => setTimeout(resolve, shown.startTime + logoTime - performance.now()));
}

function showFailure(error: unknown): void {
  report(error);
  showFailedStart(browserKeyValueStore());
  endSplash();
}

function endSplash(): void {
  document.getElementById('splash')?.remove();
  if ('serviceWorker' in navigator) setTimeout(() => keepApp().catch(report), calm);
}
