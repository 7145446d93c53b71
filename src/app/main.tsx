import { startTransition } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/fonts.css';
import { AppView } from './AppView';
import { createApp } from './createApp';
import { FailedStart } from './FailedStart';
import { openFirstPage } from './firstPage';
import { keepApp } from './keepApp';

/** The first page comes first; after so many milliseconds there is time to keep the app for times without a network. */
const calm = 3000;

const report = (error: unknown) => console.error(error);
const root = createRoot(document.getElementById('app') as HTMLElement, {
  onUncaughtError: showFailure,
  // A component that fails on its page is reported there.
  onCaughtError: () => {},
});

start().catch(showFailure);

async function start(): Promise<void> {
  const app = createApp(report);
  // In small steps, so that the first request goes out meanwhile.
  startTransition(() => root.render(<AppView app={app} />));
  await openFirstPage(app);
  const end = app.pages.top?.content.subscribe(() => {
    end?.();
    endSplash();
  });
}

function showFailure(error: unknown): void {
  report(error);
  endSplash();
  root.render(<FailedStart />);
}

/** The logo stays until there is something else to see. */
function endSplash(): void {
  document.getElementById('splash')?.remove();
  if ('serviceWorker' in navigator) setTimeout(() => keepApp().catch(report), calm);
}
