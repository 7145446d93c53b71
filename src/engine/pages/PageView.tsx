import { type ComponentProps, memo, type ReactNode, use, useMemo } from 'react';
import { parseArgbToCss } from '../../design/colors';
import { blurFocusedFieldUnless } from '../../platform/browserWindow';
import { useNodeScope } from '../nodes/component';
import { NodeList, NodeView, Wrapper } from '../nodes/NodeView';
import type { ShownPage } from '../nodes/nodeScope';
import { ScreensAhead } from '../nodes/useDrawnCount';
import { EndOfPage } from './EndOfPage';
import { PageFrame } from './PageFrame';
import { PageTheme } from './PageTheme';
import css from './PageView.module.css';
import { PullToRefresh } from './PullToRefresh';
import type { PageScaffold } from './pageScaffold';
import { PageVersionContext } from './pageVersion';
import { PictureQueue, PictureQueueContext } from './pictureQueue';
import { PagePullContext, usePagePullToRefresh } from './usePullToRefresh';

interface PageProps {
  readonly page: PageScaffold;
  /** Called when the shopper comes near the end of a page that loads in parts. */
  readonly onEndNear?: ShownPage['loadMore'] | undefined;
  readonly onPull?: (() => Promise<void>) | undefined;
  /** Whether all nodes are drawn at once. A page that scrolls to a position needs all nodes above it. */
  readonly drawsAllNodes?: boolean;
}

/**
 * Each page is a `section`. Within a section, a `header` element is no landmark for screen readers, so the top bar has
 * an explicit role.
 */
const landmark = { role: 'banner' };

export const Page = memo(function Page({ page, ...bodyProps }: PageProps): ReactNode {
  const { report } = useNodeScope();
  const { themeDataOverride, concurrentImageRequests, backgroundColorLegacy, productsProviderData = {} } = page;
  const pictures = useMemo(() => new PictureQueue(concurrentImageRequests), [concurrentImageRequests]);
  const legacyBackground = backgroundColorLegacy ? parseArgbToCss(backgroundColorLegacy) : undefined;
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
      background={legacyBackground ?? page.backgroundColor}
    >
      <PageBody page={page} {...bodyProps} />
    </PageFrame>
  );
  const themedFrame = themeDataOverride ? <PageTheme theme={themeDataOverride}>{frame}</PageTheme> : frame;
  const hasProducts = Object.keys(productsProviderData).length > 0;
  return (
    <PictureQueueContext value={pictures}>
      {hasProducts ? (
        <Wrapper
          type="productsProvider"
          parameters={{ data: productsProviderData, child: {} }}
          report={(error) => report({ type: 'page', error })}
        >
          {themedFrame}
        </Wrapper>
      ) : (
        themedFrame
      )}
    </PictureQueueContext>
  );
});

function PageBody({ page, onEndNear, onPull, drawsAllNodes }: PageProps): ReactNode {
  const { pull, isAtEdge } = usePagePullToRefresh(page, onPull);
  const loadNextPart = page.loadMore && page.updatePageUrl !== '' ? onEndNear : undefined;
  const hasSingleNode = page.body.length === 1 && !loadNextPart;
  // A page that is scrolled when it opens needs all nodes above that position.
  const isScrolledAtFirst = drawsAllNodes || page.initialScrollPosition !== undefined;
  return (
    <main className={bodyClass(page, hasSingleNode)} onTouchMove={({ target }) => blurFocusedFieldUnless(target)}>
      {pull && isAtEdge && <PullToRefresh {...pull} />}
      <div className={css.content}>
        <ScreensAhead value={isScrolledAtFirst ? Number.POSITIVE_INFINITY : page.bodyCacheExtentMultiplier}>
          <PagePullContext value={pull}>
            <NodeList nodes={page.body} rowsClass={css.rows} grows={page.loadMore} />
          </PagePullContext>
        </ScreensAhead>
        {loadNextPart ? (
          <NextPart page={page} onNear={loadNextPart} />
        ) : (
          page.extendBody && <div className={css.extension} />
        )}
      </div>
    </main>
  );
}

/** The end of a page that loads in parts. It is mounted anew for each document, because its state belongs to the old one. */
function NextPart(props: ComponentProps<typeof EndOfPage>): ReactNode {
  return <EndOfPage key={use(PageVersionContext)} {...props} />;
}

/** `hasSingleNode`: a page that doesn't scroll gives its whole height to a single node, and centres several nodes. */
function bodyClass({ physics, safeTop }: PageScaffold, hasSingleNode: boolean): string {
  const isStill = physics === 'never';
  const classes = [css.body, safeTop && css.safeTop, isStill && css.still, isStill && hasSingleNode && css.alone];
  return classes.filter(Boolean).join(' ');
}
