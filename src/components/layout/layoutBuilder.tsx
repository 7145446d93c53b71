import { useEffect, useEffectEvent, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { real } from '../../records/kinds';
import { LayoutBuilderDefinition } from './definitions';
import css from './layout.module.css';

/** Tells the page how much room its child has: when it first knows, and whenever that changes. */
export const layoutBuilder = component(
  LayoutBuilderDefinition,
  ({ heightCallback, widthCallback, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const told = useRef({ height: '', width: '' });
    const tell = useEffectEvent((element: HTMLElement) => {
      const before = told.current;
      const { height, width } = roomOf(element);
      told.current = { height, width };
      if (height !== before.height) heightCallback?.({ height }, height);
      if (width !== before.width) widthCallback?.({ width }, width);
    });
    useEffect(() => {
      const element = box.current;
      if (!element?.parentElement) return;
      const observer = new ResizeObserver(() => tell(element));
      observer.observe(element.parentElement);
      return () => observer.disconnect();
    }, []);
    return (
      <div {...self.root} ref={box} className={css.box}>
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);

/** "360.0", or "Infinity" where the page scrolls or a row lets its children be as wide as they want. */
function roomOf(element: HTMLElement): { width: string; height: string } {
  const { style } = element;
  const computed = getComputedStyle(element);
  const isFree = (axis: string) => computed.getPropertyValue(`--fill-${axis}`) === 'auto';
  const [freeWidth, freeHeight] = [isFree('width'), isFree('height')];
  style.width = 'var(--fill-width, 100vw)';
  const { width, height } = element.getBoundingClientRect();
  style.width = '';
  return {
    width: real.text(freeWidth ? Number.POSITIVE_INFINITY : width),
    height: real.text(freeHeight ? Number.POSITIVE_INFINITY : height),
  };
}
