import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { HeightLimit } from '../text/heightLimit';
import layout from './layout.module.css';

const PositionedDefinition = record('PositionedDefinition', {
  ...header,
  /** The distance from the left edge of the stack, in pixels. */
  left: bound.real(),
  /** The distance from the top edge of the stack, in pixels. */
  top: bound.real(),
  /** The distance from the right edge of the stack, in pixels. */
  right: bound.real(),
  /** The distance from the bottom edge of the stack, in pixels. */
  bottom: bound.real(),
  /** In pixels. Default: as wide as the child, or the space between `left` and `right` if both are given. */
  width: bound.real(),
  /** In pixels. Default: as high as the child, or the space between `top` and `bottom` if both are given. */
  height: bound.real(),
  child: required(bound.node()),
});

export const positioned = component(
  PositionedDefinition,
  ({ left, top, right, bottom, width, height, child }, self) => {
    const hasWidth = width !== undefined || (left !== undefined && right !== undefined);
    const hasHeight = height !== undefined || (top !== undefined && bottom !== undefined);
    const isPartlyOutside = [left, top, right, bottom].some((distance) => distance !== undefined && distance < 0);
    const positionClass = cssClass({
      left,
      top,
      right,
      bottom,
      width: hasWidth ? width : 'max-content',
      height,
      '--fill-width': hasWidth ? '100vw' : 'auto',
    });
    return (
      <div
        {...self.root}
        className={`${layout.box} ${layout.positioned} ${hasHeight ? layout.limited : ''} ${positionClass}`}
        data-outside={isPartlyOutside || undefined}
      >
        <HeightLimit value={hasHeight ? 'all' : 'none'}>
          <NodeView node={child} />
        </HeightLimit>
      </div>
    );
  },
);
