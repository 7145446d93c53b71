import { type AnimationEvent, Component, memo, type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react';
import { ThemeScope } from '../design/ThemeScope';
import type { Theme } from '../design/theme';
import { Overlays } from '../engine/overlays/Overlays';
import { PageHost } from '../engine/pages/PageHost';
import { Notices } from '../services/messages/Notices';
import { isClosedByBackButton, isPage } from '../services/navigation/navigation';
import css from './AppView.module.css';
import { rememberCachedControls } from './correctMisplacedTaps';
import type { App } from './createApp';
import { createErrorPageWithReloadButton } from './errorPage';
import type { DrawnPage } from './openPages';
import { usePageTheme } from './pageTheme';
import { TapShield } from './TapShield';

interface AppViewProps {
  readonly app: App;
  /** The theme of the first page, if the theme was loaded before the first render. */
  readonly firstTheme?: Theme | undefined;
}

/** Draws all open pages, each in its own theme, and the app's notices above them. */
export function AppView({ app, firstTheme }: AppViewProps): ReactNode {
  const drawnPages = useSyncExternalStore(app.pages.subscribe, app.pages.drawnPages);
  const { currentPage: topPage, stack } = app.navigation;
  const theme = usePageTheme(app, topPage?.theme, firstTheme);
  // The top page, or a dialog, tray or menu above it.
  const top = stack.findLast(isClosedByBackButton);
  return (
    <>
      {drawnPages.map((drawnPage) => (
        <PageLayer
          key={drawnPage.page.id}
          drawnPage={drawnPage}
          isOnTop={drawnPage.page.id === topPage?.id}
          currentTheme={theme}
          app={app}
        />
      ))}
      <TapShield top={top} />
      <ThemeScope theme={theme}>
        <Notices messages={app.messages} overPanel={top !== undefined && !isPage(top) && !top.fillsScreen} />
      </ThemeScope>
    </>
  );
}

/** Renders a page again only when the page itself has changed, and not whenever another page opens. */
const MemoizedPageHost = memo(PageHost);

interface PageLayerProps {
  readonly drawnPage: DrawnPage;
  readonly isOnTop: boolean;
  readonly currentTheme: Theme;
  readonly app: App;
}

function PageLayer({ drawnPage, isOnTop, currentTheme, app }: PageLayerProps): ReactNode {
  const { page, controller, overlays, state } = drawnPage;
  const theme = usePageTheme(app, page.theme, currentTheme);
  const { content } = controller;
  useEffect(() => {
    // The first page shows a cached copy from the last visit until the new page has loaded. Controls can move when the
    // new page replaces the copy, so their positions are remembered.
    if (content.isShowingCachedCopy) return rememberCachedControls(content);
  }, [content]);
  const section = useRef<HTMLElement>(null);
  const handleAnimationEnd = ({ target }: AnimationEvent) => {
    // Animations inside the page send this event, too, but they don't end the transition between pages.
    if (target === section.current) app.pages.endTransition();
  };
  return (
    <ThemeScope theme={theme}>
      <section
        ref={section}
        className={css.layer}
        data-state={state}
        data-motion={page.introAnimation}
        inert={!isOnTop}
        onAnimationEnd={handleAnimationEnd}
      >
        <PageErrorBoundary app={app}>
          <Overlays overlays={overlays} className={css.page}>
            <MemoizedPageHost controller={controller} />
          </Overlays>
        </PageErrorBoundary>
      </section>
    </ThemeScope>
  );
}

interface PageErrorBoundaryProps {
  readonly app: App;
  readonly children: ReactNode;
}

/** Shows an error in place of a page that can't be drawn. The other pages stay open, so the cart isn't lost. */
class PageErrorBoundary extends Component<PageErrorBoundaryProps, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    this.props.app.report(error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return <div ref={(element) => element?.replaceChildren(createErrorPageWithReloadButton())} />;
  }
}
