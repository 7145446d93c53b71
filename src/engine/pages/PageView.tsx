import { memo, type ReactNode, use, useMemo } from 'react';
import { parseColorToCss } from '../../design/colors';
import { hideKeyboardUnlessDragged } from '../../platform/browserWindow';
import { useNodeScope } from '../nodes/component';
import { NodeList, NodeView, Wrapper } from '../nodes/NodeView';
import type { ShownPage } from '../nodes/nodeScope';
import { ScreensAhead } from '../nodes/useIncrementalList';
import { EndOfPage } from './EndOfPage';
import { PageFrame } from './PageFrame';
import { PageTheme } from './PageTheme';
import css from './PageView.module.css';
import { PullToRefresh } from './PullToRefresh';
import type { PageScaffold } from './pageScaffold';
import { PictureQueue, PictureQueueContext } from './pictureQueue';
import { RoundContext } from './round';
import { PagePullContext, usePullToRefresh } from './usePullToRefresh';

interface PageProps {
  readonly page: PageScaffold;
  /** Called when the shopper comes near the end of a page that loads in parts. */
  readonly onEnd?: ShownPage['loadMore'] | undefined;
  readonly onPull?: (() => Promise<void>) | undefined;
  /** Whether all nodes are drawn at once. A page that scrolls to a position needs all nodes above it. */
  readonly whole?: boolean;
}

/**
 * Each page is a `section`. Within a section, browsers don't treat a `header` element as a landmark for screen readers.
 */
const landmark = { role: 'banner' };

export const Page = memo(function Page({ page, onEnd, onPull, whole }: PageProps): ReactNode {
  const { report } = useNodeScope();
  const { themeDataOverride, concurrentImageRequests, backgroundColorLegacy: written } = page;
  const { productsProviderData: data = {} } = page;
  const pictures = useMemo(() => new PictureQueue(concurrentImageRequests), [concurrentImageRequests]);
  const frame = (
    <PageFrame
      appBar={
        page.appBar && (
          <div {...landmark}>
            <NodeView node={page.appBar} />
          </div>
        )
      }
      bottomBar={page.bottomBar && <NodeView node={page.bottomBar} />}
      bottomColor={page.safeBottomColor}
      floatingButton={page.floatingActionButton && <NodeView node={page.floatingActionButton} />}
      floatingButtonLocation={page.floatingActionButtonLocation}
      drawer={page.drawer}
      background={(written ? parseColorToCss(written) : undefined) ?? page.backgroundColor}
    >
      <PageBody page={page} onEnd={onEnd} onPull={onPull} whole={whole} />
    </PageFrame>
  );
  const ownLook = themeDataOverride ? <PageTheme theme={themeDataOverride}>{frame}</PageTheme> : frame;
  return (
    <PictureQueueContext value={pictures}>
      {Object.keys(data).length > 0 ? (
        <Wrapper
          type="productsProvider"
          parameters={{ data, child: {} }}
          report={(error) => report({ type: 'page', error })}
        >
          {ownLook}
        </Wrapper>
      ) : (
        ownLook
      )}
    </PictureQueueContext>
  );
});

function PageBody({ page, onEnd, onPull, whole }: PageProps): ReactNode {
  const { body, loadMore, updatePageUrl } = page;
  const { pull, isAtEdge } = usePullToRefresh(page, onPull);
  const round = use(RoundContext);
  const goesOn = onEnd && loadMore && updatePageUrl !== '';
  const still = page.physics === 'never';
  const alone = still && body.length === 1 && !goesOn;
  const classes = [css.body, page.safeTop && css.safeTop, still && css.still, alone && css.alone];
  const ahead = whole || page.initialScrollPosition ? Number.POSITIVE_INFINITY : page.bodyCacheExtentMultiplier;
  return (
    <main className={classes.filter(Boolean).join(' ')} onTouchMove={({ target }) => hideKeyboardUnlessDragged(target)}>
      {pull && isAtEdge && <PullToRefresh {...pull} />}
      <div className={css.content}>
        <ScreensAhead value={ahead}>
          <PagePullContext value={pull}>
            <NodeList nodes={body} rowsClass={css.rows} grows={loadMore} />
          </PagePullContext>
        </ScreensAhead>
        {goesOn ? (
          <EndOfPage key={round} page={page} onSeen={onEnd} />
        ) : (
          page.extendBody && <div className={css.extension} />
        )}
      </div>
    </main>
  );
}
