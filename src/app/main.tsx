import { createRoot } from 'react-dom/client';
import '../design/fonts.css';
import { AppView } from './AppView';
import { createApp } from './createApp';
import { FailedStart } from './FailedStart';
import { openFirstPage } from './firstPage';

const report = (error: unknown) => console.error(error);
const root = createRoot(document.getElementById('app') as HTMLElement, {
  onUncaughtError(error) {
    report(error);
    endSplash();
    root.render(<FailedStart />);
  },
});

try {
  const app = createApp(report);
  root.render(<AppView app={app} />);
  await openFirstPage(app);
  const end = app.pages.top?.content.subscribe(() => {
    end?.();
    endSplash();
  });
} catch (error) {
  report(error);
  endSplash();
  root.render(<FailedStart />);
}

if (import.meta.env.PROD && 'serviceWorker' in navigator) {
  navigator.serviceWorker.register('/service-worker.js', { type: 'module' }).catch(report);
}

/** The logo stays until there is something else to see. */
function endSplash(): void {
  document.getElementById('splash')?.remove();
}
