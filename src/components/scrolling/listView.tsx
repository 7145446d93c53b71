import { cssClass } from '../../design/cssClass';
import { axis, scrollPhysics } from '../../design/enumerations';
import { ListStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { boolean, integer, real, required } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import css from './listView.module.css';
import { Scroller, scrollSettingsClass } from './Scroller';
import scroller from './Scroller.module.css';

const ListViewDefinition = record('ListViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** The maximum number of children to show. Default: all. */
  itemCount: integer(),
  /**
   * With "never", the list itself can't be scrolled, only the page around it. With "fixedExtent", scrolling always
   * stops at the beginning of a child.
   */
  physics: knownNameOf(scrollPhysics)(),
  /** In pixels. */
  topPadding: real(),
  /** In pixels. */
  horizontalPadding: real(),
  /** Centres each child. */
  center: boolean(false),
  /** Makes the list only as high as its children, even if more height is available. */
  shrink: boolean(false),
  /** "vertical" shows the children below each other, "horizontal" next to each other. */
  scrollDirection: knownNameOf(axis)('vertical'),
  /** Always shows the scroll bar. */
  isAlwaysShown: boolean(false),
  /** Shows a scroll bar that shoppers can drag. */
  interactive: boolean(false),
});

/** A list that scrolls vertically or horizontally. */
export const listView = component(ListViewDefinition, (properties, self) => {
  const { children, itemCount = children.length, physics, center, shrink, isAlwaysShown, interactive } = properties;
  const style = useStyle(ListStyle);
  const isHorizontal = properties.scrollDirection === 'horizontal';
  const padding = cssClass({
    paddingTop: properties.topPadding ?? style.topPadding,
    // A container that scrolls horizontally cuts off the shadows below its items. The padding leaves room for these
    // shadows.
    ...(isHorizontal
      ? { paddingBottom: style.bottomPadding + 12, marginBottom: -12 }
      : { '--below': style.bottomPadding }),
    paddingInline: properties.horizontalPadding ?? style.horizontalPadding,
  });
  const scrollSettings = { physics, hasScrollBar: isAlwaysShown || interactive };
  const verticalRowsClass = center ? layout.column : scroller.rows;
  const nodes = itemCount < children.length ? children.slice(0, Math.max(0, itemCount)) : children;
  const rows = <NodeList nodes={nodes} rowsClass={isHorizontal ? undefined : verticalRowsClass} />;
  if (isHorizontal) {
    const classes = [
      css.sideways,
      shrink ? '' : layout.wide,
      scrollSettingsClass(scrollSettings),
      center ? css.centered : '',
      padding,
    ];
    return (
      <div {...self.root} className={classes.join(' ')}>
        <HeightLimit value="none">{rows}</HeightLimit>
      </div>
    );
  }
  return (
    <Scroller self={self} part="list" {...scrollSettings} shrink={shrink} className={`${verticalRowsClass} ${padding}`}>
      {rows}
    </Scroller>
  );
});
