import { type ReactNode, useLayoutEffect } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { components } from '../components/firstPage';
import '../design/fonts.css';
import type { PageContent } from '../engine/pages/PageContent';
import type { Content } from '../engine/pages/pageScaffold';
import { reportKeyboardNowAndOnResize } from '../platform/browserWindow';
import { keepPositionOnRotation } from '../platform/keepPositionOnRotation';
import { withTimeout } from '../platform/timeLimits';
import { waitForChange } from '../services/navigation/navigation';
import { AppView } from './AppView';
import { redirectTapsAfterLayoutShift } from './correctMisplacedTaps';
import type { App } from './createApp';
import type { OpenPages } from './openPages';
import { loadStoredThemeOfTopPage } from './pageTheme';

/**
 * How long the app shows the logo while it waits for the first page. After that, it shows the cached copy from the last
 * visit or, if there is none, a placeholder.
 */
const cachedPageDelayMs = 600;
/** How long to wait for the main thread to become idle. */
const idleTimeoutMs = 200;

/** The fonts that most texts use. */
const fonts = ['1em WorkSans', '600 1em Barlow'];

/**
 * Adds the components whose code is already loaded, so that the first page can use them at once. All other components
 * load when a page needs them.
 */
export function registerFirstPageComponents(app: App): void {
  app.components.add(components);
}

/** Starts the listeners that react to taps, to the keyboard and to a rotation of the phone. */
export function listenToScreenEvents(): void {
  redirectTapsAfterLayoutShift();
  reportKeyboardNowAndOnResize((isOpen) => document.documentElement.toggleAttribute('data-typing', isOpen));
  keepPositionOnRotation();
}

/**
 * Draws the app as soon as its first page, the cached copy of this page or a placeholder can be drawn. Resolves when
 * the logo, which covers the app during the start, can be removed.
 */
export async function renderFirstPageBehindLogo(app: App, onError: (error: unknown) => void): Promise<void> {
  const stopPreloading = preloadThemeOfTopPage(app);
  const content = await waitForFirstContent(app.pages);
  stopPreloading();
  // The fonts are loaded only now, because loading them earlier would have delayed the request for the page.
  for (const font of fonts) document.fonts.load(font).catch(() => {});
  // The theme is usually loaded by now. Without it, the page would appear in the wrong colors first.
  const theme = await loadStoredThemeOfTopPage(app);
  await renderAndWait(createAppRoot(onError), <AppView app={app} firstTheme={theme} />);
  // The new page often arrives soon after its cached copy. So the logo covers the copy until `cachedPageDelayMs` has
  // passed since the start.
  const remainingMs = cachedPageDelayMs - performance.now();
  if (content?.isShowingCachedCopy && remainingMs > 0)
    await withTimeout(content.waitUntilCachedCopyReplaced(), remainingMs);
}

function createAppRoot(onUncaughtError: (error: unknown) => void): Root {
  return createRoot(document.getElementById('app') as HTMLElement, {
    onUncaughtError,
    // The failed page itself reports the error. Without this function, React would print the error a second time.
    onCaughtError: () => {},
  });
}

/**
 * Loads the theme of the top page, and the code for themes, while the page itself is loading. Does so again whenever
 * another page comes to the top. Returns a function that stops watching the navigation.
 */
function preloadThemeOfTopPage(app: App): () => void {
  const preload = () => void loadStoredThemeOfTopPage(app);
  preload();
  return app.navigation.subscribe(preload);
}

/** Waits until the first page, its cached copy or a placeholder can be drawn. Returns the content of the page. */
async function waitForFirstContent(pages: OpenPages): Promise<PageContent | undefined> {
  const hasPageOrCopy = ({ page, cachedCopy }: Content) => page !== undefined || cachedCopy !== undefined;
  await withTimeout(waitForContent(pages, hasPageOrCopy), cachedPageDelayMs);
  // The time for waiting for the page or its cached copy is over. From now on, a placeholder is enough to continue.
  await waitForContent(pages, (content) => hasPageOrCopy(content) || content.placeholder !== undefined);
  const content = pages.topPage?.content;
  if (content?.isShowingCachedCopy) await waitForNewPageOrIdle(content);
  return content;
}

/**
 * Waits until the new page replaces the cached copy, or until the main thread is idle. The response may already have
 * arrived and be waiting for the main thread. In that case, the cached copy needn't be drawn.
 */
async function waitForNewPageOrIdle(content: PageContent): Promise<void> {
  const idle = new Promise((resolve) => requestIdleCallback(resolve, { timeout: idleTimeoutMs }));
  await Promise.race([content.waitUntilCachedCopyReplaced(), idle]);
}

/** Waits until `canDraw` returns true for the content of the page on top. */
async function waitForContent(pages: OpenPages, canDraw: (content: Content) => boolean): Promise<void> {
  for (;;) {
    const content = pages.topPage?.content;
    if (content && canDraw(content.current())) return;
    // Wait for a change of the open pages, too: the first page can redirect, and then its content never arrives.
    await Promise.race((content ? [pages, content] : [pages]).map(waitForChange));
  }
}

/** Renders the content. Resolves when React has added it to the document. */
function renderAndWait(root: Root, content: ReactNode): Promise<void> {
  return new Promise((resolve) => root.render(<AfterFirstRender then={resolve}>{content}</AfterFirstRender>));
}

function AfterFirstRender({ then, children }: { then: () => void; children: ReactNode }): ReactNode {
  useLayoutEffect(then, [then]);
  return children;
}
