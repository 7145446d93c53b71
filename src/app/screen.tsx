import { type ReactNode, startTransition, useLayoutEffect } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/fonts.css';
import { ignoreLateTaps } from '../platform/impatience';
import { AppView } from './AppView';
import type { App } from './createApp';

/** After so many milliseconds a placeholder is better than the logo. */
const patience = 1000;

/** Most texts are drawn in them. They come while the page is read. */
for (const font of ['1em WorkSans', '600 1em Barlow']) document.fonts.load(font).catch(() => {});

/** Draws the app from now on. It ends when there is something to see. */
export async function drawApp(app: App, onFailure: (error: unknown) => void): Promise<void> {
  const root = createRoot(document.getElementById('app') as HTMLElement, {
    onUncaughtError: onFailure,
    // A component that fails on its page is reported there.
    onCaughtError: () => {},
  });
  ignoreLateTaps(document);
  await somethingToSee(app);
  // In small steps, so that the page is asked for and its answer is read meanwhile.
  await new Promise<void>((resolve) => {
    const view = (
      <Drawn then={resolve}>
        <AppView app={app} />
      </Drawn>
    );
    startTransition(() => root.render(view));
  });
}

function Drawn({ then, children }: { then: () => void; children: ReactNode }): ReactNode {
  useLayoutEffect(then, [then]);
  return children;
}

/** The first page may lead on to another one before it shows anything. */
function somethingToSee({ pages }: App): Promise<void> {
  return new Promise((resolve) => {
    let isLate = false;
    let leaveTop: (() => void) | undefined;
    const look = () => {
      leaveTop?.();
      leaveTop = pages.top?.content.subscribe(look);
      const { remembered, page = remembered, placeholder } = pages.top?.content.current() ?? {};
      if (!page && !(placeholder && isLate)) return;
      clearTimeout(timer);
      leaveTop?.();
      leavePages();
      resolve();
    };
    const timer = setTimeout(() => {
      isLate = true;
      look();
    }, patience);
    const leavePages = pages.subscribe(look);
    look();
  });
}
