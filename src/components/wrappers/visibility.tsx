import { useEffect, useEffectEvent, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import layout from '../layout/layout.module.css';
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
    useEffect(() => watch(box.current, 0, (part) => tell(part > 0)), [visible]);
    return (
      <div {...self.root} ref={box} className={layout.clear}>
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
    const hasAsked = useRef(false);
    const ask = useEffectEvent(() => {
      if (hasAsked.current) return;
      hasAsked.current = true;
      event({ page_load_interaction: 'true' });
    });
    useEffect(
      () => (loading ? watch(box.current, threshold, (part) => part >= threshold && ask()) : undefined),
      [loading, threshold],
    );
    return (
      <div {...self.root} ref={box} className={layout.clear}>
        <NodeView node={loading ? skeleton : child} />
      </div>
    );
  },
  { padding: 'no' },
);

/** Tells how much of an element is on screen, from 0 to 1, at first and whenever that crosses the threshold. */
function watch(element: Element | null, threshold: number, tell: (part: number) => void): (() => void) | undefined {
  if (!element) return;
  const observer = new IntersectionObserver(
    (entries) => {
      const { boundingClientRect: box, intersectionRatio } = entries.at(-1) as IntersectionObserverEntry;
      const isEmpty = box.width * box.height === 0;
      // Phones round to whole pixels; what is almost all of the element is all of it.
      tell(isEmpty ? 0 : intersectionRatio > 0.99 ? 1 : intersectionRatio);
    },
    { threshold: Math.min(threshold, 0.99) },
  );
  observer.observe(element);
  return () => observer.disconnect();
}
