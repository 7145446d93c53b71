import { startTransition } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/fonts.css';
import { AppView } from './AppView';
import { createApp } from './createApp';
import { FailedStart } from './FailedStart';
import { openFirstPage } from './firstPage';
import { keepApp } from './keepApp';
import type { OpenPages } from './openPages';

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
  endSplashBehind(app.pages);
}

/** The logo stays until there is something else to see. The first page may lead on to another one before that. */
function endSplashBehind(pages: OpenPages): void {
  let leaveTop: (() => void) | undefined;
  const look = () => {
    leaveTop?.();
    leaveTop = pages.top?.content.subscribe(look);
    const { page, placeholder } = pages.top?.content.current() ?? {};
    if (!page && !placeholder) return;
    leaveTop?.();
    leavePages();
    endSplash();
  };
  const leavePages = pages.subscribe(look);
  look();
}

function showFailure(error: unknown): void {
  report(error);
  endSplash();
  root.render(<FailedStart />);
}

function endSplash(): void {
  document.getElementById('splash')?.remove();
  if ('serviceWorker' in navigator) setTimeout(() => keepApp().catch(report), calm);
}
