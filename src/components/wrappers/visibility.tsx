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
    const hasAsked = useRef(false);
    const ask = useEffectEvent(() => {
      if (hasAsked.current) return;
      hasAsked.current = true;
      event({ page_load_interaction: 'true' });
    });
    useEffect(() => {
      if (!loading) return;
      if (threshold > 0) return watch(box.current, threshold, (isSeen) => isSeen && ask());
      ask();
    }, [loading, threshold]);
    return (
      <div {...self.root} ref={box} className={layout.box}>
        <NodeView node={loading ? skeleton : child} />
      </div>
    );
  },
  { padding: 'no' },
);

/**
 * Tells whether such a part of an element is on screen (0: any part), at first and whenever that changes. One that is
 * larger than the screen needs to fill that part of the screen.
 */
function watch(element: Element | null, part: number, tell: (isSeen: boolean) => void): (() => void) | undefined {
  if (!element) return;
  let wasSeen: boolean | undefined;
  const look = (entries: IntersectionObserverEntry[]) => {
    const { boundingClientRect: box, intersectionRect: seen, isIntersecting } = entries.at(-1) as (typeof entries)[0];
    const whole = Math.min(box.width, innerWidth) * Math.min(box.height, innerHeight);
    // Sizes are rounded to the phone's pixels, so almost all of an element counts as all.
    const isSeen = isIntersecting && whole > 0 && seen.width * seen.height >= Math.min(part, 0.99) * whole;
    if (isSeen !== wasSeen) tell(isSeen);
    wasSeen = isSeen;
  };
  const observer = new IntersectionObserver(look, { threshold: part > 0 ? hundredSteps : 0 });
  observer.observe(element);
  return () => observer.disconnect();
}

const hundredSteps = Array.from({ length: 101 }, (_, step) => step / 100);
