import { useLayoutEffect, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { scrollerAround } from '../../engine/nodes/scroller';
import { ScrollConfigurationDefinition } from './definitions';
import css from './scrollConfiguration.module.css';

/** What scrolls in it doesn't glow at its ends, be it the page or a list inside. */
export const scrollConfiguration = component(
  ScrollConfigurationDefinition,
  ({ child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    useLayoutEffect(() => {
      const page = box.current && scrollerAround(box.current);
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
