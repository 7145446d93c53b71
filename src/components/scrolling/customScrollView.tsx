import { type ReactNode, useEffect, useRef } from 'react';
import { scrollPhysics } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { header, nodes } from '../../engine/nodes/node';
import { createPullToRefresh } from '../../engine/pages/createPullToRefresh';
import { PullToRefresh } from '../../engine/pages/PullToRefresh';
import { useMovePullToRefreshHere } from '../../engine/pages/usePullToRefresh';
import { boolean, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { Scroller } from './Scroller';
import css from './Scroller.module.css';

const CustomScrollViewDefinition = record('CustomScrollViewDefinition', {
  ...header,
  /** The content, from top to bottom. */
  children: required(bound.nodes()),
  /** Makes the view only as high as its content, even if more height is available. */
  shrink: boolean(false),
  /** The name of the view for screen readers. */
  semanticLabel: text(),
  /**
   * How the view scrolls. With "never", only the page around the view scrolls. With "bouncing" or "bouncingWithAlways",
   * the content springs back after the shopper has pulled it down. If the page has a pull-to-refresh action, this
   * setting is ignored, and pulling down the view runs that action.
   */
  physics: knownNameOf(scrollPhysics)(),
});

const CustomScrollViewLegacyProperties = record('CustomScrollViewLegacyProperties', {
  slivers: nodes(),
  shrinkWrap: boolean(),
  semanticLabel: text(),
});

/**
 * A view in which headers, lists and other parts scroll together. When shoppers pull down the view, its first part
 * stays in place.
 */
export const customScrollView = component(
  CustomScrollViewDefinition,
  ({ children, shrink, semanticLabel, ...properties }, self) => {
    const pullToRefresh = useMovePullToRefreshHere();
    const physics = pullToRefresh ? 'bouncingWithAlways' : properties.physics;
    // A "sliverRefreshIndicator" among the children already lets shoppers pull down the view.
    const needsPullControl =
      physics?.startsWith('bouncing') && !children.some(({ type }) => type === 'sliverRefreshIndicator');
    const [first, ...others] = children;
    return (
      <Scroller
        self={self}
        part="custom_scroll_view"
        physics={physics}
        shrink={shrink}
        label={semanticLabel}
        className={css.rows}
        outerClassName={css.open}
      >
        {needsPullControl ? (
          <>
            {first && <NodeView node={first} />}
            {pullToRefresh ? <PullToRefresh {...pullToRefresh} /> : <BounceOnPull />}
            <NodeList nodes={others} rowsClass={css.rows} />
          </>
        ) : (
          <NodeList nodes={children} rowsClass={css.rows} />
        )}
      </Scroller>
    );
  },
  {
    older: {
      record: CustomScrollViewLegacyProperties,
      onlyWith: ['slivers'],
      rules: { children: { from: 'slivers' }, shrink: { from: 'shrinkWrap', wins: true } },
    },
  },
);

/**
 * Lets shoppers pull down the content that follows this component on the page. Nothing is refreshed: the content just
 * springs back.
 */
function BounceOnPull(): ReactNode {
  const control = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!control.current) return;
    const options = { refreshAtPx: 120, refreshingOffsetPx: 0, refresh: () => Promise.resolve(), onActive() {} };
    return createPullToRefresh(control.current, options).end;
  }, []);
  return <div ref={control} />;
}
