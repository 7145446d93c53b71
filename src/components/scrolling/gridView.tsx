import { look } from '../../design/look';
import { GridStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { older } from '../older';
import { GridItemDefinition, GridViewDefinition, GridViewLegacyProperties } from './definitions';
import css from './gridView.module.css';
import { Scroller } from './Scroller';
import { packTiles } from './tiles';

/** No phone has room for more. */
const mostColumns = 50;

/** Equally wide columns. With "fit" the nodes of a row are equally high; without it they are tiles in square cells. */
export const gridView = component(
  GridViewDefinition,
  ({ children, crossAxisCount, fit, stylesOverrides: own = {}, ...properties }, self) => {
    const style = useStyle(GridStyle);
    const measures = look({
      '--columns': String(Math.min(Math.max(1, crossAxisCount), mostColumns)),
      '--side': properties.horizontalPadding ?? style.horizontalPadding,
      '--gap': own.crossAxisSpacing ?? style.crossAxisSpacing,
      '--row-gap': own.mainAxisSpacing ?? style.mainAxisSpacing,
      paddingTop: properties.topPadding ?? style.topPadding,
      '--below': properties.bottomPadding ?? style.bottomPadding,
      '--thickness': style.scrollBarThickness,
      '--round': style.scrollBarRadius,
    });
    return (
      <Scroller
        self={self}
        part="scrollbar"
        physics={own.physics ?? style.scrollBarPhysics}
        barred={properties.isAlwaysShown || properties.isInteractive}
        className={`${css.grid} ${fit ? css.rows : css.tiles} ${measures}`}
        placeClass={fit ? '' : css.measured}
        contentRef={fit ? undefined : packTiles}
      >
        <NodeList nodes={children} />
      </Scroller>
    );
  },
  {
    older: {
      record: GridViewLegacyProperties,
      rules: {
        topPadding: { from: 'topPadding', as: older.space },
        bottomPadding: { from: 'bottomPadding', as: older.space },
        horizontalPadding: { from: 'horizontalPadding', as: older.space },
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

/** A tile over several columns. It is one cell high, or with "fit" as high as its content. */
export const gridItem = component(
  GridItemDefinition,
  ({ crossAxisCellCount, fit, child }, self) => (
    <div
      {...self.root}
      className={`${css.item} ${fit ? css.fitting : ''} ${look({ '--span': String(Math.max(1, crossAxisCellCount)) })}`}
    >
      <NodeView node={child} />
    </div>
  ),
  { padding: 'no' },
);
