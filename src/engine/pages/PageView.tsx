import { memo, type ReactNode, use, useMemo } from 'react';
import { parseArgbToCss } from '../../design/colors';
import { closeKeyboardOnDrag } from '../../platform/browserWindow';
import type { JsonMap } from '../../records/codecs';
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
import { PagePullContext, usePagePull } from './usePullToRefresh';

interface PageProps {
  readonly page: PageScaffold;
  /** Called when the shopper comes near the end of a page that loads in parts. */
  readonly loadNextPart?: ShownPage['loadNextPart'] | undefined;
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
  const { themeDataOverride, concurrentImageRequests, backgroundColorLegacy, productsProviderData } = page;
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
  return (
    <PictureQueueContext value={pictures}>
      <PageWithAmounts data={productsProviderData}>{themedFrame}</PageWithAmounts>
    </PictureQueueContext>
  );
});

/** Draws a page inside a "productsProvider" if the document contains initial amounts of products. */
function PageWithAmounts({ data = {}, children }: { data: JsonMap | undefined; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  if (Object.keys(data).length === 0) return children;
  return (
    <Wrapper
      type="productsProvider"
      parameters={{ data, child: {} }}
      report={(error) => report({ type: 'page', error })}
    >
      {children}
    </Wrapper>
  );
}

function PageBody({ page, loadNextPart, onPull, drawsAllNodes }: PageProps): ReactNode {
  const { pull, isControlAtTop } = usePagePull(page, onPull);
  // A page that opens at a position further down needs all nodes above that position.
  const needsAllNodes = drawsAllNodes || page.initialScrollPosition !== undefined;
  const screensAhead = needsAllNodes ? Number.POSITIVE_INFINITY : page.bodyCacheExtentMultiplier;
  return (
    <main className={getBodyClass(page)} onTouchMove={closeKeyboardOnDrag}>
      {pull && isControlAtTop && <PullToRefresh {...pull} />}
      <div className={css.content}>
        <ScreensAhead value={screensAhead}>
          <PagePullContext value={pull}>
            <NodeList nodes={page.body} rowsClass={css.rows} grows={page.loadMore} />
          </PagePullContext>
        </ScreensAhead>
        <SpaceBelowNodes page={page} loadNextPart={loadNextPart} />
      </div>
    </main>
  );
}

/**
 * The space below the last node. If the page loads in parts, this component loads the next part when the shopper
 * scrolls close to the end. On other pages, the space is empty, and only exists if the document sets `extendBody`.
 */
function SpaceBelowNodes({ page, loadNextPart }: Pick<PageProps, 'page' | 'loadNextPart'>): ReactNode {
  const version = use(PageVersionContext);
  // The key remounts the component for each new document, so that no state of the previous document is left.
  if (loadsInParts(page) && loadNextPart) return <EndOfPage key={version} page={page} loadNextPart={loadNextPart} />;
  return page.extendBody && <div className={css.extension} />;
}

function loadsInParts({ loadMore, updatePageUrl }: PageScaffold): boolean {
  return loadMore && updatePageUrl !== '';
}

/**
 * Returns the CSS classes for the body of a page. If the page doesn't scroll, a single node fills its whole height, and
 * several nodes are centred.
 */
function getBodyClass(page: PageScaffold): string {
  const { body, physics, safeTop } = page;
  const isStill = physics === 'never';
  const hasSingleNode = body.length === 1 && !loadsInParts(page);
  const classes = [css.body, safeTop && css.safeTop, isStill && css.still, isStill && hasSingleNode && css.alone];
  return classes.filter(Boolean).join(' ');
}
