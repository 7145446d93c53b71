import { useLayoutEffect, useRef } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { type Alignment, pointOf } from './align';
import { FittedBoxDefinition } from './definitions';
import css from './fittedBox.module.css';

/** Draws its child as large as it wants to be, and then larger or smaller until it fits. */
export const fittedBox = component(FittedBoxDefinition, ({ alignment, fit, clipBehavior, child }, self) => {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const [outer, inner] = [box.current, content.current];
    if (!outer || !inner) return;
    const fitChild = () => place(outer, inner, fit, alignment);
    fitChild();
    const observer = new ResizeObserver(() => requestAnimationFrame(fitChild));
    observer.observe(outer);
    observer.observe(inner);
    return () => observer.disconnect();
  }, [fit, alignment]);
  return (
    <div {...self.root} ref={box} className={`${css.box} ${clipBehavior === 'none' ? '' : css.clipped}`} data-fit={fit}>
      <div ref={content} className={css.content}>
        <NodeView node={child} />
      </div>
    </div>
  );
});

type Fit = keyof typeof scales;

function place(outer: HTMLElement, inner: HTMLElement, fit: Fit, alignment: Alignment): void {
  const [width, height] = [inner.offsetWidth, inner.offsetHeight];
  outer.style.setProperty('--width', `${width}px`);
  outer.style.setProperty('--height', `${height}px`);
  outer.style.setProperty('--ratio', `${width} / ${height}`);
  const [scaleX, scaleY] = scales[fit](outer.clientWidth / width, outer.clientHeight / height);
  const [x, y] = pointOf(alignment);
  const left = (outer.clientWidth - width * scaleX) * x;
  const top = (outer.clientHeight - height * scaleY) * y;
  inner.style.transform = `translate(${left}px, ${top}px) scale(${scaleX}, ${scaleY})`;
}

/** How much larger a child is drawn, from how much larger the box is than the child. */
const scales = {
  fill: (x: number, y: number) => [x, y],
  contain: (x: number, y: number) => same(Math.min(x, y)),
  cover: (x: number, y: number) => same(Math.max(x, y)),
  fitWidth: (x: number) => same(x),
  fitHeight: (_: number, y: number) => same(y),
  none: () => same(1),
  scaleDown: (x: number, y: number) => same(Math.min(x, y, 1)),
} satisfies Record<string, (x: number, y: number) => readonly [number, number]>;

function same(scale: number): [number, number] {
  return [scale, scale];
}
