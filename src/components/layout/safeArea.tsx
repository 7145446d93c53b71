import { look } from '../../design/look';
import { BottomSafeAreaStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { BottomSafeAreaDefinition, SafeAreaDefinition } from './definitions';
import layout from './layout.module.css';
import css from './safeArea.module.css';

/** Keeps its child clear of status bar, notches and the phone's own bar at the bottom. */
export const safeArea = component(
  SafeAreaDefinition,
  ({ left, top, right, bottom, child }, self) => {
    const sides = [left && css.left, top && css.top, right && css.right, bottom && css.bottom];
    return (
      <div {...self.root} className={`${layout.box} ${sides.filter(Boolean).join(' ')}`}>
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);

export const bottomSafeArea = component(
  BottomSafeAreaDefinition,
  ({ styleOverrides, child }, self) => {
    const style = useStyle(BottomSafeAreaStyle);
    const around = look({ background: styleOverrides?.safeAreaColor ?? style.safeAreaColor });
    const inside = look({ background: styleOverrides?.containerColor ?? style.containerColor });
    return (
      <div {...self.root} className={`${layout.box} ${css.left} ${css.right} ${css.bottom} ${css.ground} ${around}`}>
        <div className={`${layout.box} ${inside}`} data-testid={self.part('safe_area')}>
          <NodeView node={child} />
        </div>
      </div>
    );
  },
  { padding: 'no' },
);
