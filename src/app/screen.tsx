import { type ReactNode, useLayoutEffect } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { components } from '../components/firstPage';
import '../design/fonts.css';
import type { PageContent } from '../engine/pages/PageContent';
import { markPageWhileKeyboardIsOpen } from '../platform/browserWindow';
import { keepScrollPositionOnRotation } from '../platform/keepScrollPositionOnRotation';
import { delay, withTimeout } from '../platform/timeLimits';
import { AppView } from './AppView';
import type { App } from './createApp';
import { loadStoredThemeOfTopPage } from './pageTheme';
import { redirectOrBlockTapsOnMovedContent } from './redirectOrBlockTapsOnMovedContent';

/**
 * How long the logo stays before the cached copy of the page from the last visit replaces it. If there is no copy, a
 * placeholder appears this long after the app is able to draw.
 */
const cachedPageDelayMs = 600;
/** How long to wait for the main thread to become idle. */
const idleTimeoutMs = 200;

/**
 * The fonts of most texts. They load while the first page is being drawn, because loading them earlier would slow down
 * the request for the page.
 */
const fonts = ['1em WorkSans', '600 1em Barlow'];

/** Draws the app. Resolves when there is something to see. */
export async function renderAppWhenReady(app: App, onError: (error: unknown) => void): Promise<void> {
  const root = createRoot(document.getElementById('app') as HTMLElement, {
    onUncaughtError: onError,
    // Without this function, React would print the error a second time: the failed page reports it itself.
    onCaughtError: () => {},
  });
  // A page waits only a limited time for its components to load, so these components are registered before the first
  // page opens.
  app.components.add(components);
  redirectOrBlockTapsOnMovedContent();
  markPageWhileKeyboardIsOpen();
  keepScrollPositionOnRotation();
  const content = await waitForFirstPage(app);
  for (const font of fonts) document.fonts.load(font).catch(() => {});
  const theme = await loadStoredThemeOfTopPage(app);
  await renderAndWait(root, <AppView app={app} firstTheme={theme} />);
  // Keeps the logo over the cached copy until `cachedPageDelayMs` has passed, because the new page often arrives before
  // that.
  const remainingMs = cachedPageDelayMs - performance.now();
  if (content?.showsRememberedPage && remainingMs > 0)
    await withTimeout(content.waitUntilRememberedPageReplaced(), remainingMs);
}

/** Waits until the first page, its cached copy or a placeholder can be drawn. Returns the content of the page. */
async function waitForFirstPage(app: App): Promise<PageContent | undefined> {
  // Loads the theme and the code that reads it, while the page is still loading.
  const preloadTheme = () => void loadStoredThemeOfTopPage(app);
  preloadTheme();
  const stopPreloading = app.navigation.subscribe(preloadTheme);
  await waitForVisibleContent(app, delay(cachedPageDelayMs));
  const content = app.pages.topPage?.content;
  if (content?.showsRememberedPage) {
    // The response may already have arrived and be waiting for the main thread. In that case, the cached copy needn't
    // be drawn.
    const idle = new Promise((resolve) => requestIdleCallback(resolve, { timeout: idleTimeoutMs }));
    await Promise.race([content.waitUntilRememberedPageReplaced(), idle]);
  }
  stopPreloading();
  return content;
}

/** Renders the content. Resolves when React has added it to the document. */
function renderAndWait(root: Root, content: ReactNode): Promise<void> {
  return new Promise((resolve) => root.render(<AfterFirstRender then={resolve}>{content}</AfterFirstRender>));
}

function AfterFirstRender({ then, children }: { then: () => void; children: ReactNode }): ReactNode {
  useLayoutEffect(then, [then]);
  return children;
}

/**
 * Waits until the top page has something to show. Once `late` has resolved, a placeholder is enough. The top page may
 * change in the meantime, because the first page can redirect to another one.
 */
function waitForVisibleContent({ pages }: App, late: Promise<void>): Promise<void> {
  return new Promise((resolve) => {
    let isLate = false;
    let unsubscribeFromTopPage: (() => void) | undefined;
    const check = () => {
      unsubscribeFromTopPage?.();
      const content = pages.topPage?.content;
      const { remembered, page, placeholder } = content?.current() ?? {};
      if (page || remembered || (placeholder && isLate)) {
        unsubscribeFromPages();
        resolve();
      } else {
        unsubscribeFromTopPage = content?.subscribe(check);
      }
    };
    void late.then(() => {
      isLate = true;
      check();
    });
    const unsubscribeFromPages = pages.subscribe(check);
    check();
  });
}
