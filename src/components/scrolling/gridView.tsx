import { cssClass } from '../../design/cssClass';
import { scrollPhysics } from '../../design/enumerations';
import { GridStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { space } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header, nodes } from '../../engine/nodes/node';
import { boolean, integer, real, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { joinGroupsWheneverRowIsIncomplete, packTilesByHeight } from './gridTiles';
import css from './gridView.module.css';
import { Scroller } from './Scroller';

const GridViewStyleOverrides = record('GridViewStyleOverrides', {
  /** The space between two columns, in pixels. */
  crossAxisSpacing: bound.real(),
  /** The space between two rows, in pixels. */
  mainAxisSpacing: bound.real(),
  /**
   * With "never", the grid itself can't be scrolled, only the page around it. With "fixedExtent", scrolling always
   * stops at the beginning of a row.
   */
  physics: bound.oneOf(scrollPhysics)(),
});

const GridViewDefinition = record('GridViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** The number of columns, 50 at most. */
  crossAxisCount: bound.integer(2),
  topPadding: bound.oneOf(space)(),
  bottomPadding: bound.oneOf(space)(),
  horizontalPadding: bound.oneOf(space)(),
  /** Always shows the scroll bar. */
  isAlwaysShown: bound.boolean(false),
  /** Shows a scroll bar that shoppers can drag. */
  isInteractive: bound.boolean(false),
  /** Has no effect. */
  isShrinked: bound.boolean(),
  /**
   * If true, all tiles of a row have the same height. If false, the grid consists of square cells, and a "gridItem" can
   * span several cells.
   */
  fit: bound.boolean(true),
  /** Styles for this grid only. They override the styles of the theme. */
  stylesOverrides: nested(GridViewStyleOverrides)(),
});

const GridViewLegacyProperties = record('GridViewLegacyProperties', {
  children: required(nodes()),
  itemCount: real(),
  physics: text(),
  crossAxisCount: integer(),
  topPadding: real(),
  bottomPadding: real(),
  horizontalPadding: real(),
  crossAxisSpacing: real(),
  mainAxisSpacing: real(),
  shrink: boolean(false),
  isAlwaysShown: boolean(false),
  interactive: boolean(false),
});

/** No phone has room for more columns. */
const maxColumns = 50;

/**
 * A grid with columns of the same width. With `fit`, all tiles of a row have the same height; otherwise all cells are
 * squares.
 */
export const gridView = component(
  GridViewDefinition,
  ({ children, crossAxisCount, fit, stylesOverrides: overrides = {}, ...properties }, self) => {
    const style = useStyle(GridStyle, overrides);
    const columns = Math.min(Math.max(1, crossAxisCount), maxColumns);
    // A "gridItem" can take several cells. `packTilesByHeight` then closes the gaps between the tiles.
    const hasSpanningTiles = !fit && children.some(({ type, template }) => type === 'gridItem' || template);
    const rowsClass = `${css.grid} ${fit ? css.rows : css.cells}`;
    const sizeClass = cssClass({
      '--columns': String(columns),
      '--side': properties.horizontalPadding ?? style.horizontalPadding,
      '--gap': style.crossAxisSpacing,
      '--row-gap': style.mainAxisSpacing,
      paddingTop: properties.topPadding ?? style.topPadding,
      '--below': properties.bottomPadding ?? style.bottomPadding,
      '--thickness': style.scrollBarThickness,
      '--round': style.scrollBarRadius,
    });
    return (
      <Scroller
        self={self}
        part="scrollbar"
        physics={overrides.physics ?? style.scrollBarPhysics}
        hasScrollBar={properties.isAlwaysShown || properties.isInteractive}
        className={`${hasSpanningTiles ? `${css.grid} ${css.tiles}` : rowsClass} ${sizeClass}`}
        outerClassName={fit ? '' : css.measured}
        contentRef={hasSpanningTiles ? packTilesByHeight : joinGroupsWheneverRowIsIncomplete}
      >
        <NodeList nodes={children} rowsClass={hasSpanningTiles ? undefined : rowsClass} columns={columns} />
      </Scroller>
    );
  },
  {
    older: {
      record: GridViewLegacyProperties,
      rules: {
        topPadding: { from: 'topPadding', as: convertOlder.space },
        bottomPadding: { from: 'bottomPadding', as: convertOlder.space },
        horizontalPadding: { from: 'horizontalPadding', as: convertOlder.space },
        isInteractive: { from: 'interactive' },
        isShrinked: { from: 'shrink' },
        'stylesOverrides.crossAxisSpacing': { from: 'crossAxisSpacing' },
        'stylesOverrides.mainAxisSpacing': { from: 'mainAxisSpacing' },
        'stylesOverrides.physics': { from: 'physics' },
      },
      style: 'if absent',
    },
  },
);
