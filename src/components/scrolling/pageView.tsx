import { use, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { axis } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, nodes } from '../../engine/nodes/node';
import { useStableNodeKeys } from '../../engine/nodes/stableNodeKeys';
import { useDrawableNodesAndReportOthers } from '../../engine/nodes/useDrawableNodes';
import { boolean, real, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { PageDots } from '../navigation/PageDots';
import { HeightLimit } from '../text/heightLimit';
import { findCenteredPage } from './centerDistance';
import css from './pageView.module.css';
import { useSharedScrollPosition } from './useSharedScrollPosition';

const PageViewStyleOverrides = record('PageViewStyleOverrides', {
  /** The space below the dots, in pixels. */
  indicatorBottomPadding: bound.real(),
  /** The space above the dots, in pixels. */
  indicatorTopPadding: bound.real(),
});

const PageViewDefinition = record('PageViewDefinition', {
  ...header,
  /** The pages. */
  children: required(bound.nodes()),
  /** Shows a dot for each page. */
  indicator: bound.boolean(false),
  /** Whether shoppers swipe sideways or up and down. */
  scrollDirection: bound.oneOf(axis)('horizontal'),
  /** Shows the pages in the opposite direction, so that the second page is on the left or above. */
  reverse: bound.boolean(false),
  /** If false, shoppers can stop between two pages. */
  pageSnapping: bound.boolean(true),
  /** Has no effect. */
  allowInplicitScrolling: bound.boolean(false),
  styleOverrides: nested(PageViewStyleOverrides)(),
});

const PageViewLegacyProperties = record('PageViewLegacyProperties', {
  children: required(nodes()),
  indicator: boolean(false),
  scrollDirection: text('horizontal'),
  reverse: boolean(false),
  pageSnapping: boolean(true),
  allowInplicitScrolling: boolean(false),
  indicatorBottomPadding: real(16),
  indicatorDiameter: real(10),
  contentBottomPadding: real(16),
});

/**
 * Pages that shoppers swipe through. The view is as high as the current page, unless the space around the view limits
 * its height.
 */
export const pageView = component(
  PageViewDefinition,
  ({ children, indicator, scrollDirection, reverse, pageSnapping, styleOverrides: overrides }, self) => {
    const pages = useDrawableNodesAndReportOthers(children);
    const keys = useStableNodeKeys(pages);
    const [position, setPosition] = useState(0);
    const shown = Math.min(position, pages.length - 1);
    const scroller = useRef<HTMLDivElement>(null);
    useSharedScrollPosition(scroller, shown);
    const isLimited = use(HeightLimit) === 'all';
    const padding = cssClass({
      paddingTop: overrides?.indicatorTopPadding ?? 0,
      paddingBottom: overrides?.indicatorBottomPadding ?? 'qx-space-4',
    });
    return (
      <div {...self.root} className={`${layout.column} ${layout.tall} ${css.pageView}`}>
        <div
          ref={scroller}
          className={css.scroller}
          data-direction={scrollDirection}
          data-reverse={reverse || undefined}
          data-free={!pageSnapping || undefined}
          data-limited={isLimited || undefined}
          data-testid={self.partName('page_view')}
          onScroll={({ currentTarget }) => setPosition(findCenteredPage(currentTarget).page)}
        >
          {pages.map((page, index) => (
            <div key={keys[index]} className={`${layout.box} ${css.page}`} data-away={index !== shown || undefined}>
              <NodeView node={page} />
            </div>
          ))}
        </div>
        {indicator && pages.length > 1 && (
          <div className={`${css.indicator} ${padding}`} data-last={shown === pages.length - 1 || undefined}>
            <PageDots current={shown} count={pages.length} testId={self.partName('indicator')} />
          </div>
        )}
      </div>
    );
  },
  {
    older: {
      record: PageViewLegacyProperties,
      rules: { 'styleOverrides.indicatorBottomPadding': { from: 'indicatorBottomPadding' } },
    },
    padding: 'no',
  },
);
