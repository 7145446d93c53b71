import { type ReactNode, useLayoutEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { components } from '../components/firstPage';
import '../design/fonts.css';
import { markPageWhileKeyboardIsOpen } from '../platform/browserWindow';
import { keepScrollPositionOnRotation } from '../platform/keepScrollPositionOnRotation';
import { delay, withTimeout } from '../platform/timeLimits';
import { AppView } from './AppView';
import { correctMisplacedTaps } from './correctMisplacedTaps';
import type { App } from './createApp';
import { loadStoredThemeOfTopPage } from './pageTheme';

/**
 * After so many milliseconds the page as it was last time is better than the logo. So is a placeholder, after as many in
 * which the app could draw.
 */
const cachedPageDelayMs = 600;
/** So many milliseconds a busy phone may take to come to rest. */
const idleTimeoutMs = 200;

/** Most texts are drawn in them. They come while the page is drawn, and not before: it needs the line for itself. */
const fonts = ['1em WorkSans', '600 1em Barlow'];

/** Draws the app from now on. It ends when there is something to see. */
export async function renderApp(app: App, onError: (error: unknown) => void): Promise<void> {
  const root = createRoot(document.getElementById('app') as HTMLElement, {
    onUncaughtError: onError,
    // A component that fails on its page is reported there.
    onCaughtError: () => {},
  });
  // Pages don't wait for ever, and would find none of them drawn yet.
  app.components.add(components);
  correctMisplacedTaps();
  markPageWhileKeyboardIsOpen();
  keepScrollPositionOnRotation();
  // What reads a theme comes along with the page that wears it.
  const prepare = () => void loadStoredThemeOfTopPage(app);
  prepare();
  const leave = app.navigation.subscribe(prepare);
  await waitForVisibleContent(app, delay(cachedPageDelayMs));
  const content = app.pages.topPage?.content;
  if (content?.showsRememberedPage) {
    // An answer that is already there may only wait for its turn. Then the page of last time needn't be drawn.
    const rest = new Promise((resolve) => requestIdleCallback(resolve, { timeout: idleTimeoutMs }));
    await Promise.race([content.waitForPage(), rest]);
  }
  leave();
  for (const font of fonts) document.fonts.load(font).catch(() => {});
  const theme = await loadStoredThemeOfTopPage(app);
  await new Promise<void>((resolve) => {
    root.render(
      <AfterFirstRender then={resolve}>
        <AppView app={app} firstTheme={theme} />
      </AfterFirstRender>,
    );
  });
  // The page as it was last time stays under the logo for a while: most often the new one comes meanwhile.
  const rest = cachedPageDelayMs - performance.now();
  if (content?.showsRememberedPage && rest > 0) await withTimeout(content.waitForPage(), rest);
}

function AfterFirstRender({ then, children }: { then: () => void; children: ReactNode }): ReactNode {
  useLayoutEffect(then, [then]);
  return children;
}

/** The first page may lead on to another one before it shows anything. */
function waitForVisibleContent({ pages }: App, late: Promise<void>): Promise<void> {
  return new Promise((resolve) => {
    let isLate = false;
    let leaveTop: (() => void) | undefined;
    const look = () => {
      leaveTop?.();
      leaveTop = pages.topPage?.content.subscribe(look);
      const { remembered, page = remembered, placeholder } = pages.topPage?.content.current() ?? {};
      if (!page && !(placeholder && isLate)) return;
      leaveTop?.();
      leavePages();
      resolve();
    };
    void late.then(() => {
      isLate = true;
      look();
    });
    const leavePages = pages.subscribe(look);
    look();
  });
}
