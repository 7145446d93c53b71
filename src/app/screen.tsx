import { type ReactNode, startTransition, useLayoutEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/fonts.css';
import { findLostIcons } from '../design/lostIcons';
import type { Theme } from '../design/theme';
import { ignoreLateTaps } from '../platform/impatience';
import { followKeyboard } from '../platform/surroundings';
import { AppView } from './AppView';
import type { App } from './createApp';
import { themeOnTop } from './pageTheme';

/** After so many milliseconds the page as it was last time, or a placeholder, is better than the logo. */
const patience = 700;

/** Most texts are drawn in them. They come while the page is drawn, and not before: it needs the line for itself. */
const fonts = ['1em WorkSans', '600 1em Barlow'];

/** Draws the app from now on. It ends when there is something to see. */
export async function drawApp(app: App, onFailure: (error: unknown) => void): Promise<void> {
  const root = createRoot(document.getElementById('app') as HTMLElement, {
    onUncaughtError: onFailure,
    // A component that fails on its page is reported there.
    onCaughtError: () => {},
  });
  ignoreLateTaps(document);
  followKeyboard();
  await new Promise<void>((resolve) => {
    const draw = (theme: Theme | undefined) =>
      root.render(
        <Drawn then={resolve}>
          <AppView app={app} firstTheme={theme} />
        </Drawn>,
      );
    // What reads a theme comes along with the page that wears it.
    const prepare = () => void themeOnTop(app);
    prepare();
    const leave = app.navigation.subscribe(prepare);
    let isThere = false;
    // The page as it was last time is drawn in small steps, and dropped unfinished when the new one comes.
    const timer = setTimeout(async () => {
      const theme = await themeOnTop(app);
      if (!isThere && app.pages.top?.content.isRemembered) startTransition(() => draw(theme));
    }, patience);
    void somethingToSee(app).then(async () => {
      isThere = true;
      clearTimeout(timer);
      leave();
      for (const font of fonts) document.fonts.load(font).catch(() => {});
      draw(await themeOnTop(app));
    });
  });
  findLostIcons();
}

function Drawn({ then, children }: { then: () => void; children: ReactNode }): ReactNode {
  const [, follow] = useState(false);
  useLayoutEffect(() => {
    then();
    // The page listens for its answer once its effects have run. They do before the next drawing, and so before a frame.
    follow(true);
  }, [then]);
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
      const { page, placeholder } = pages.top?.content.current() ?? {};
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
