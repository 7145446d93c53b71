import { Component, memo, type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { ThemeScope } from '../design/ThemeScope';
import type { Theme } from '../design/theme';
import { Overlays } from '../engine/overlays/Overlays';
import { PageHost } from '../engine/pages/PageHost';
import { Notices } from '../services/messages/Notices';
import { isInHistory, isPage } from '../services/navigation/navigation';
import css from './AppView.module.css';
import type { App } from './createApp';
import { failedStart } from './failedStart';
import { keepAim } from './lateTaps';
import type { Layer } from './openPages';
import { usePageTheme } from './pageTheme';
import { useCalm } from './useCalm';

interface AppViewProps {
  readonly app: App;
  /** What the first page wears, when that is known before it is drawn. */
  readonly firstTheme?: Theme | undefined;
}

/** All open pages, each in its own theme, and the notices above them. */
export function AppView({ app, firstTheme }: AppViewProps): ReactNode {
  const layers = useSyncExternalStore(app.pages.subscribe, app.pages.layers);
  const theme = usePageTheme(app, app.navigation.current?.theme, firstTheme);
  const top = app.navigation.entries.findLast(isInHistory);
  const isOverlaid = top !== undefined && !isPage(top);
  useCalm(isOverlaid ? top.id : undefined);
  // No finger was on its way to anything before the first page, so that needs no shield.
  const [first, leaveFirst] = useState(top?.id);
  if (first !== undefined && top?.id !== first) leaveFirst(undefined);
  return (
    <>
      {layers.map((layer) => (
        <PageLayer
          key={layer.page.id}
          layer={layer}
          isOnTop={layer.page.id === app.navigation.current?.id}
          inForce={theme}
          app={app}
        />
      ))}
      {!isOverlaid && first === undefined && <div key={top?.id} className={css.shield} />}
      <ThemeScope theme={theme}>
        <Notices messages={app.messages} overPanel={isOverlaid && !top.fillsScreen} />
      </ThemeScope>
    </>
  );
}

/** A page is drawn again for its own reasons only. */
const Host = memo(PageHost);

interface LayerProps {
  readonly layer: Layer;
  readonly isOnTop: boolean;
  readonly inForce: Theme;
  readonly app: App;
}

function PageLayer({ layer, isOnTop, inForce, app }: LayerProps): ReactNode {
  const { page, controller, overlays, state } = layer;
  const theme = usePageTheme(app, page.theme, inForce);
  const { content } = controller;
  useEffect(() => (content.isRemembered ? keepAim(content) : undefined), [content]);
  const sheet = useRef<HTMLElement>(null);
  return (
    <ThemeScope theme={theme}>
      <section
        ref={sheet}
        className={css.layer}
        data-state={state}
        data-motion={page.introAnimation}
        inert={!isOnTop}
        onAnimationEnd={({ target }) => target === sheet.current && app.pages.arrived()}
      >
        <WholePage app={app}>
          <Overlays overlays={overlays} className={css.page}>
            <Host controller={controller} />
          </Overlays>
        </WholePage>
      </section>
    </ThemeScope>
  );
}

interface WholePageProps {
  readonly app: App;
  readonly children: ReactNode;
}

/** Of a page that can't be drawn the others know nothing, and what is in the cart stays. */
class WholePage extends Component<WholePageProps, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    this.props.app.report(error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return <div ref={(place) => place?.replaceChildren(failedStart())} />;
  }
}
