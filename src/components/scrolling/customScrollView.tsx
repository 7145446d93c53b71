import { component } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { PullToRefresh } from '../../engine/pages/PullToRefresh';
import { useTakenPull } from '../../engine/pages/pagePull';
import { CustomScrollViewDefinition, CustomScrollViewLegacyProperties } from './definitions';
import { Scroller } from './Scroller';
import css from './Scroller.module.css';

/** Heads, lists and other parts that scroll as one. Where the page can be pulled down, its first part stays in place. */
export const customScrollView = component(
  CustomScrollViewDefinition,
  ({ children, shrink, semanticLabel, physics }, self) => {
    const pull = useTakenPull();
    const hasOwnControl = children.some(({ type }) => type === 'sliverRefreshIndicator');
    const [first, ...others] = children;
    return (
      <Scroller
        self={self}
        part="custom_scroll_view"
        physics={physics}
        shrink={shrink}
        label={semanticLabel}
        className={css.rows}
      >
        {pull && !hasOwnControl ? (
          <>
            {first && <NodeView key="first" node={first} />}
            <PullToRefresh {...pull} />
            <NodeList nodes={others} />
          </>
        ) : (
          <NodeList nodes={children} />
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
