import { look } from '../../design/look';
import { ListStyle, SliverListStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import { ListViewDefinition, SliverListDefinition } from './definitions';
import css from './listView.module.css';
import { mannerClass, Scroller } from './Scroller';
import scroller from './Scroller.module.css';

/** Rows one below the other, or side by side. */
export const listView = component(ListViewDefinition, (properties, self) => {
  const { children, itemCount = children.length, physics, center, shrink, isAlwaysShown, interactive } = properties;
  const style = useStyle(ListStyle);
  const isSideways = properties.scrollDirection === 'horizontal';
  const padding = look({
    paddingTop: properties.topPadding ?? style.topPadding,
    // What scrolls sideways would cut off the shadows below its nodes.
    ...(isSideways
      ? { paddingBottom: style.bottomPadding + 12, marginBottom: -12 }
      : { '--below': style.bottomPadding }),
    paddingInline: properties.horizontalPadding ?? style.horizontalPadding,
  });
  const manner = { physics, barred: isAlwaysShown || interactive };
  const rowsClass = isSideways ? undefined : center ? layout.column : scroller.rows;
  const nodes = itemCount < children.length ? children.slice(0, Math.max(0, itemCount)) : children;
  const rows = <NodeList nodes={nodes} rowsClass={rowsClass} />;
  if (isSideways) {
    const classes = [css.sideways, shrink ? '' : layout.wide, mannerClass(manner), center ? css.centered : '', padding];
    return (
      <div {...self.root} className={classes.join(' ')}>
        <HeightLimit value="none">{rows}</HeightLimit>
      </div>
    );
  }
  return (
    <Scroller self={self} part="list" {...manner} shrink={shrink} className={`${rowsClass} ${padding}`}>
      {rows}
    </Scroller>
  );
});

/** A list among other parts of a scroll view. */
export const sliverList = component(
  SliverListDefinition,
  ({ children, topPadding, horizontalPadding, extendList }, self) => {
    const style = useStyle(SliverListStyle);
    const padding = look({
      paddingTop: topPadding ?? style.topPadding,
      paddingInline: horizontalPadding ?? style.horizontalPadding,
      // A thumb reaches the last rows more easily further up.
      paddingBottom: extendList ? '12.5svh' : undefined,
    });
    return (
      <div {...self.root} className={`${scroller.rows} ${padding}`}>
        <NodeList nodes={children} rowsClass={scroller.rows} />
      </div>
    );
  },
  { padding: 'no' },
);
