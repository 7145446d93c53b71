/*
 * Draws a child inside two nested boxes, each with its own background: the outer one has the safe
 * area colour and the inner one the container colour. Both colours come from the page's overrides
 * or else from the theme's style, and reach the elements as generated classes.
 */
import { cssClass } from '../../design/cssClass';
import { BottomSafeAreaStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import layout from './layout.module.css';
import css from './safeArea.module.css';

const BottomSafeAreaStyleOverrides = record('BottomSafeAreaStyleOverrides', {
  /** The colour of the area where the phone shows its own controls. */
  safeAreaColor: knownNameOf(color)(),
  /** The colour behind the child. */
  containerColor: knownNameOf(color)(),
});

/**
 * The child is required here, so the component passes it to `NodeView` without the check for a
 * missing child that `align` and `aspectRatio` make.
 */
const BottomSafeAreaDefinition = record('BottomSafeAreaDefinition', {
  ...header,
  child: required(bound.node()),
  styleOverrides: nested(BottomSafeAreaStyleOverrides)(),
});

export const bottomSafeArea = component(
  BottomSafeAreaDefinition,
  ({ styleOverrides, child }, self) => {
    const style = useStyle(BottomSafeAreaStyle);
    // Each colour falls back on its own: if the overrides set only `containerColor`, this one
    // still comes from the theme.
    const areaClass = cssClass({ background: styleOverrides?.safeAreaColor ?? style.safeAreaColor });
    const containerClass = cssClass({ background: styleOverrides?.containerColor ?? style.containerColor });
    return (
      <div
        {...self.root}
        className={`${layout.box} ${css.left} ${css.right} ${css.bottom} ${css.colorsSpaceBelow} ${areaClass}`}
      >
        <div className={`${layout.box} ${containerClass}`} data-testid={self.partName('safe_area')}>
          <NodeView node={child} />
        </div>
      </div>
    );
  },
  { padding: 'no' },
);
