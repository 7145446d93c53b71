import { useLayoutEffect, useRef } from 'react';
import { scrollBehavior } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { findScrollParent } from '../../engine/nodes/scroller';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import css from './scrollConfiguration.module.css';

const ScrollConfigurationDefinition = record('ScrollConfigurationDefinition', {
  ...header,
  /** Has no effect, because there is only one value. */
  behavior: bound.oneOf(scrollBehavior)('noGlow'),
  child: required(bound.node()),
});

/** Turns off the glow that Android shows when a list, or the page, is scrolled beyond its end. */
export const scrollConfiguration = component(
  ScrollConfigurationDefinition,
  ({ child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    useLayoutEffect(() => {
      const page = box.current && findScrollParent(box.current);
      page?.style.setProperty('--overscroll', 'none');
      return () => void page?.style.removeProperty('--overscroll');
    }, []);
    return (
      <div {...self.root} ref={box} className={css.calm}>
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);
