import { useEffect, useEffectEvent, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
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
    const { document } = self;
    const askedFor = useRef<typeof document>(undefined);
    /** Once for each document: a page that has loaded again comes without the content. */
    const ask = useEffectEvent(() => {
      if (askedFor.current === document) return;
      askedFor.current = document;
      event({ page_load_interaction: 'true' });
    });
    // biome-ignore lint/correctness/useExhaustiveDependencies: see above
    useEffect(() => {
      if (!loading) return;
      if (threshold > 0) return watch(box.current, threshold, (isSeen) => isSeen && ask());
      ask();
    }, [loading, threshold, document]);
    return (
      <div {...self.root} ref={box} className={layout.box}>
        <NodeView node={loading ? skeleton : child} />
      </div>
    );
  },
  { padding: 'no' },
);
