import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import { WrapDefinition } from './definitions';
import { places } from './flex';
import css from './layout.module.css';

/** Children one after the other, in as many runs as they need. */
export const wrap = component(WrapDefinition, (properties, self) => {
  const { direction, textDirection, verticalDirection, spacing, runSpacing } = properties;
  const isHorizontal = direction === 'horizontal';
  const isUpwards = verticalDirection === 'up';
  const runs = look({
    flexDirection: isHorizontal ? undefined : isUpwards ? 'column-reverse' : 'column',
    flexWrap: isHorizontal && isUpwards ? 'wrap-reverse' : undefined,
    gap: isHorizontal ? `${runSpacing}px ${spacing}px` : `${spacing}px ${runSpacing}px`,
    justifyContent: places[properties.alignment],
    alignContent: places[properties.runAlignment],
    alignItems: places[properties.crossAxisAlignment],
  });
  const order = isHorizontal && textDirection ? { ltr: css.fromLeft, rtl: css.fromRight }[textDirection] : '';
  const clipped = properties.clipBehavior === 'none' ? '' : css.clipped;
  return (
    <div {...self.root} className={`${css.wrap} ${order} ${clipped} ${runs}`}>
      <NodeList nodes={properties.children} />
    </div>
  );
});
