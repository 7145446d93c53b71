import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { HeightLimit } from '../text/heightLimit';
import css from './layout.module.css';

const AspectRatioDefinition = record('AspectRatioDefinition', {
  ...header,
  /**
   * The width divided by the height. With 2, the box is twice as wide as it is high. If null, the box is as high as its
   * child.
   */
  aspectRatio: requiredOrNull(bound.real()),
  child: bound.node(),
});

export const aspectRatio = component(AspectRatioDefinition, ({ aspectRatio, child }, self) => (
  <div
    {...self.root}
    className={`${css.ratio} ${cssClass({ aspectRatio: aspectRatio === undefined ? undefined : String(aspectRatio) })}`}
  >
    <div className={`${css.box} ${css.limited}`}>
      <HeightLimit value="all">{child && <NodeView node={child} />}</HeightLimit>
    </div>
  </div>
));
