import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import layout from './layout.module.css';
import css from './safeArea.module.css';

const SafeAreaDefinition = record('SafeAreaDefinition', {
  ...header,
  child: required(bound.node()),
  /** Adds space for a notch on the left, when the phone is held sideways. */
  left: bound.boolean(true),
  /** Adds space for the status bar. */
  top: bound.boolean(true),
  /** Adds space for a notch on the right, when the phone is held sideways. */
  right: bound.boolean(true),
  /** Adds space for the phone's own controls at the bottom. */
  bottom: bound.boolean(true),
});

/** Keeps its child clear of the status bar, camera notches and the phone's controls at the bottom. */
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
