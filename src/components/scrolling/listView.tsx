import { axis, scrollPhysics } from '../../design/enumerations';
import { look } from '../../design/look';
import { ListStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound, plain } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { integer, real, required, truth } from '../../records/kinds';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import css from './listView.module.css';
import { mannerClass, Scroller } from './Scroller';
import scroller from './Scroller.module.css';

const ListViewDefinition = record('ListViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** No more children than this are shown. */
  itemCount: integer(),
  physics: plain(scrollPhysics)(),
  topPadding: real(),
  horizontalPadding: real(),
  /** Each row in the middle. */
  center: truth(false),
  /** No higher than its rows, whatever height its place has. */
  shrink: truth(false),
  scrollDirection: plain(axis)('vertical'),
  /** The scroll bar stays. */
  isAlwaysShown: truth(false),
  /** A finger can drag the scroll bar. */
  interactive: truth(false),
});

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
