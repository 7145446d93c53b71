import { use, useEffect, useEffectEvent, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { RoundContext } from '../../engine/pages/round';
import layout from '../layout/layout.module.css';
import { watch } from '../watch';
import { ContentFragmentDefinition, VisibilityChangedDefinition } from './definitions';

/** Tells the page when its child comes on screen and when it has gone from there. */
export const visibilityChanged = component(
  VisibilityChangedDefinition,
  ({ visible, onAppear, onDisappear, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const wasSeen = useRef(false);
    const tell = useEffectEvent((isSeen: boolean) => {
      if (isSeen) onAppear?.();
      else if (wasSeen.current || !visible) onDisappear?.();
      wasSeen.current = isSeen;
    });
    // biome-ignore lint/correctness/useExhaustiveDependencies: what is hidden or shown again is looked at anew
    useEffect(() => watch(box.current, 0, tell), [visible]);
    return (
      <div {...self.root} ref={box} className={layout.box}>
        {visible && child && <NodeView node={child} />}
      </div>
    );
  },
  { padding: 'no' },
);

/** A part of a page whose content is asked for when its place comes into view. */
export const contentFragment = component(
  ContentFragmentDefinition,
  ({ event, skeleton, child, visibilityThreshold: threshold, loading }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const round = use(RoundContext);
    const asked = JSON.stringify(self.document?.event);
    const ask = useEffectEvent(() => event({ page_load_interaction: 'true' }));
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each thing to ask for, whatever the answer changes
    useEffect(() => {
      if (!loading) return;
      if (threshold <= 0) return ask();
      const end = watch(box.current, threshold, (isSeen) => {
        if (!isSeen) return;
        end?.();
        ask();
      });
      return end;
    }, [loading, threshold, round, asked]);
    return (
      <div {...self.root} ref={box} className={layout.box}>
        <NodeView node={loading ? skeleton : child} />
      </div>
    );
  },
  { padding: 'no' },
);
